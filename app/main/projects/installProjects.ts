/*
 * Wires the project service into the app: it starts the launch work, adds the handlers that pages
 * call, offers project lookups to other concerns and orders what happens at the app's end. The
 * functions at the top are callbacks for the folder watches, and they lead on to the mover, the
 * renames, the posters and the history. Handlers get the launch object, so that they can wait for
 * projects which are still being brought to their places.
 */
import { inHomeTurn } from '@vantora/projects/list/homeTurn.ts';
import { recordMove } from '@vantora/projects/moving/projectMover.ts';
import { findMovedFolder } from '@vantora/system/files/findMovedFolder.ts';
import { sweepHalfWritten } from '@vantora/projects/halfWritten.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { warmWatches } from '@vantora/system/files/watch/watchFolder.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { dirname } from 'node:path';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildDraftHandlers } from './draftHandlers.ts';
import { buildFilmHandlers } from './filmHandlers.ts';
import { buildFoundHandlers } from './foundHandlers.ts';
import { gitTrustOf } from './gitTrustOf.ts';
import { buildHomeHandlers } from './homeHandlers.ts';
import { buildImportHandlers } from './importHandlers.ts';
import { launchProjects } from './launchProjects.ts';
import { buildOrganizeHandlers } from './organizeHandlers.ts';
import { buildMediaFileHandlers } from './mediaFileHandlers.ts';
import { buildListOrderHandlers } from './listOrderHandlers.ts';
import { projectsOf } from './projectService.ts';
import { buildStorageHandlers } from './storageHandlers.ts';
import { buildWatchHandlers } from './watchHandlers.ts';
import { buildWorkspaceHandlers } from './workspaceHandlers.ts';

export function installProjects(host: Host): void {
  const { cleanup, emit, handlers, joints, quit } = host;
  const projects = projectsOf(host);
  const { folder, moves, open, recents, renames, snoozes, watches } = projects;
  const studio = studioOf(host);

  /** A project that the person moved by hand while it was open goes on where it lies now. */
  async function followFolder(from: Folder, identity: string): Promise<boolean> {
    // Besides the app's own folder, the search covers the parent folders of the listed projects.
    const places = (await recents.read()).map(({ path }) => dirname(path));
    // An empty identity gives nothing to search by, so the answer is false without a search.
    const to = identity && (await findMovedFolder(from, identity, [folder.path, ...places]));
    if (!to) return false;
    // The list is written first and only then does lies(to) report the new place, so whoever hears
    // of the move finds the record already there.
    const follow = (lies: (at: Folder) => void) => recordMove(recents, { from, to }).then(() => lies(to));
    await inHomeTurn('follow', () => moves.whileFree(from, follow));
    // Comes after the record is written, because projects.moved looks the project up under its new
    // folder.
    await projects.moved(from, to);
    return true;
  }

  async function onLeft(project: Folder) {
    const record = await recents.find(project);
    // A folder that is not in the list is left alone. The sweep is not waited for.
    if (record) void sweepHalfWritten(project);
    // Either the folder is handed to the renames, to take its project's name, or the poster is
    // refreshed; never both.
    if (record?.folderFollows) renames.follow(project);
    else if (record) projects.posters.refresh(project);
  }

  let toldTrouble = false;
  function onTrouble({ message }: Error) {
    // Told once for as long as the app runs, however many watches report trouble and whichever
    // project they belong to.
    if (!toldTrouble) void host.tellFailure('Vantora may miss changes to this project', message);
    toldTrouble = true;
  }

  /** The watch tells of every change; what no write of the app made is another program's step. */
  const noteChanged = (project: Folder, files: string[]) =>
    void studio.histories.noteChanged(project, files).catch((failure: unknown) => noteError(failure, 'history'));

  const launch = launchProjects(projects, host);
  handlers.add({
    ...buildHomeHandlers(projects, host, launch),
    ...buildDraftHandlers(host),
    ...buildFilmHandlers({ projects, paths: host.paths, emit }),
    ...buildFoundHandlers(projects, host),
    ...buildStorageHandlers(projects, host),
    ...buildWorkspaceHandlers(projects, emit),
    'agent:forgetGitFolders': () => gitTrustOf(host).forget(),
    ...buildOrganizeHandlers(projects, host),
    ...buildListOrderHandlers(projects, host),
    ...buildImportHandlers(projects, host),
    ...buildMediaFileHandlers({ projects, writes: studio.writes, shell: host.shell }),
    ...buildWatchHandlers({
      projects,
      watches,
      emit,
      noteChanged,
      ownWrites: studio.tokensOf,
      followFolder,
      onLeft,
      onTrouble,
    }),
  });
  // Only calls that carry one of these two timings are logged; open_ms is the step that
  // openForPage measures.
  handlers.onCall(({ channel, durationMs, fields }) => {
    if ('open_ms' in fields || 'create_ms' in fields)
      host.log(`[open] ${channel} ${durationMs} ms ${JSON.stringify(fields)}`);
  });
  joints.provide('projects', {
    all: open.all,
    byId: open.byId,
    check: open.check,
    nameOf: async (project) => (await recents.find(project))?.name,
    isWatched: watches.isWatched,
  });
  // Two listeners hear the same move: this one gives up the watch on the old folder, the next one
  // brings the window along.
  joints.hear('projectMove', (from) => watches.leave(from));
  joints.hear(
    'projectMove',
    async (from) => (at) => at && host.mainWindow.shown.moved(projectIdOf(from), projectIdOf(at)),
  );

  void host.mainWindow.opened.then(warmWatches);
  // The warm project waits for the first picture, so that making it does not compete with what the
  // person is waiting for. The app may have begun to quit meanwhile; arming then could leave
  // behind what the quit step below has already discarded.
  void host.mainWindow.opened.then(async () => {
    await studio.firstPicture.shown();
    if (!quit.begun) await projects.warm.arm();
  });
  cleanup.add(snoozes.stop);
  quit.step('work', 'warm projects', projects.warm.discard);
  quit.step('work', 'project folders', async () => {
    // Watches close before renames.finish, since the renames count a watched project as busy. The
    // launch work is awaited too, because it may still be moving folders.
    await Promise.all([watches.close(), launch.done()]);
    host.log(`[quit] folder moves ${await renames.finish()}`);
  });
}
