import { createReceivedFiles } from '@vantora/media/received/receivedFiles.ts';
import { closeHistoryPreview } from '@vantora/projects/previewProcesses.ts';
import { heldAs } from '@vantora/projects/projectHolds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createPreviewSeen } from '@vantora/studio-server/diagnostics/previewSeen.ts';
import { createProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { createSharedSignatures } from '@vantora/studio-server/files/sharedSignatures.ts';
import { createSignatures } from '@vantora/studio-server/files/signature.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { createFrameTokens } from '@vantora/studio-server/preview/frameTokens.ts';
import { previewAddress } from '@vantora/studio-contracts/preview/previewAddress.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createSettling } from '@vantora/studio-server/history/settleProjects.ts';
import type { Writer } from '@vantora/studio-server/history/steps.ts';
import { createPastProjects } from '@vantora/studio-server/history/pastProjects.ts';
import { createProjectHistories } from '@vantora/studio-server/history/projectHistories.ts';
import { createShownFolders } from '@vantora/studio-server/preview/shownFolders.ts';
import { createFirstPicture } from '@vantora/studio-server/preview/firstPicture.ts';
import { join } from 'node:path';
import { createVideoToolsGate } from '../server/videoToolsGate.ts';
import type { Selections } from '@vantora/studio-server/routes/selectionRoutes.ts';
import { createFilmPages } from '@vantora/studio-server/captures/filmPages.ts';
import { createFilmPictures } from '@vantora/studio-server/captures/filmPictures.ts';
import { createFilmStills } from '@vantora/studio-server/captures/filmStills.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

type ServiceHost = Pick<Host, 'joints' | 'paths' | 'emit' | 'server' | 'shell' | 'log'>;

const tokensKept = 500;

function createStudioService({ joints, paths, emit, server, shell, log }: ServiceHost) {
  const received = createReceivedFiles({ copiesFolder: join(paths.data, 'received'), log });
  const firstPicture = createFirstPicture();
  const histories = createProjectHistories({
    root: () => join(paths.data, 'histories'),
    ownerUrl: () => server.baseUrl,
    whenQuiet: firstPicture.shown,
    onStep(project, step) {
      received.followStep(project, step).catch((failure: unknown) => noteError(failure, 'followFileChange'));
      tellChanged(project, step.who);
    },
    endLeftover: (_project, { pid, lockedAt }) => closeHistoryPreview(pid, lockedAt),
  });
  function tellChanged(project: Folder, by?: Writer) {
    emit('agent:historyChanged', { projectPath: project });
    joints.tell('historyChanged', project, by);
  }
  const tokens: { project: string; files: readonly string[]; token: string }[] = [];
  const writes = createProjectWrites({
    historyOf: histories.historyOrNone,
    onWritten({ project, files, token }) {
      if (token === undefined) return;
      tokens.push({ project: pathKey(project), files, token });
      tokens.splice(0, tokens.length - tokensKept);
    },
  });

  const shown = createShownFolders();

  function whyLocked(project: Folder): string | undefined {
    if (shown.has(project)) return 'This version is only here to be looked at.';
    for (const lock of joints.listeners('lock')) {
      const why = lock(project);
      if (why !== undefined) return why;
    }
    const held = heldAs(project);
    return held && `This project is being ${held}. Try again when that's done.`;
  }

  const isBusy = (project: Folder): boolean =>
    joints.ask('jobs')?.hasActive(project) || joints.listeners('lock').some((why) => why(project) !== undefined);

  const frameTokens = createFrameTokens();
  const media = createMediaFacts();
  const videoToolsGate = createVideoToolsGate(() => joints.ask('videoTools'), media.forget);
  const signatureOf = videoToolsGate.marking(createSharedSignatures(createSignatures()));
  const addressOf = (projectId: string, composition?: string) =>
    server.baseUrl.replace(/\/$/, '') +
    previewAddress(projectId, frameTokens.tokenOf(projectId), { ...(composition && { composition }) });
  const filmPages = createFilmPages(shell.hidden);
  const stills = createFilmStills(filmPages);
  return {
    /** One history for each project: steps, undo, and who wrote what. */
    histories,
    /** Which files of a project came from somebody else. */
    received,
    tellChanged,
    /** Projects as they once were, served under an id of their own. */
    past: createPastProjects(histories),
    /** Folders that are served for a look, such as other versions of a project. */
    shown,
    /** The one road for changes of a project's files. */
    writes,
    /** The sentence on what keeps the person from changing a project just now. */
    whyLocked,
    assertProjectWritable(project: Folder): void {
      const why = whyLocked(project);
      if (why !== undefined) throw new Refusal(why);
    },
    isBusy,
    /** What a project's pages are given before they are shown. */
    settling: createSettling({ histories, writes, signatureOf, isBusy, log }),
    signatureOf,
    frameTokens,
    /** Where a sealed frame, or a hidden page, loads a film or one of its scenes. */
    addressOf,
    /** Hidden pages of films, for many pictures of one state: posters, runs, measuring. */
    filmPages,
    /** Pictures of a film at an address, as of its past. */
    stills,
    firstPicture,
    /** What the person has chosen on the stage of each project. */
    selections: new Map() as Selections,
    /** A picture of a project's film as it is now. */
    pictures: createFilmPictures({ stills, signatureOf, addressOf }),
    /** What a project's media files hold, asked once for each state of a file. */
    media,
    videoToolsGate,
    /** What became of the player's requests for its film. */
    previewSeen: createPreviewSeen(),
    hasTokenFor: (project: Folder, file: string) =>
      tokens.some((write) => write.files.includes(file) && write.project === pathKey(project)),
    /** The tokens of the app's own writes to these files. Each is told once: the next change is somebody else's. */
    tokensOf(project: Folder, files: readonly string[]) {
      const told = tokens.filter(
        (write) => write.project === pathKey(project) && write.files.some((file) => files.includes(file)),
      );
      for (const write of told) tokens.splice(tokens.indexOf(write), 1);
      return [...new Set(told.map(({ token }) => token))];
    },
  };
}

export type StudioService = ReturnType<typeof createStudioService>;

export const studioOf = oncePerApp(createStudioService);
