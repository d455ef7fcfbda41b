/*
 * Answers the windows' calls about exports: the folder and choices before one, the line while it
 * runs, and the finished film afterwards. Paths from a window pass through `open.check` before
 * project data is read, and the checked folder is what the later steps use. Films are then looked
 * up by file name within that project, and opening or revealing one is noted once it has worked.
 * Cloud exports first go through a dry run of the command line tool, whose answer decides whether
 * the film can go there or is rendered on this computer instead.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import {
  dismissExport,
  latestExport,
  latestFilmExportNow,
  listFinishedExports,
  listMeta,
  resolveExportFile,
} from '@vantora/exports/exportMeta.ts';
import { noVideoYet, STARTER_EXPORT_REFUSED } from '@vantora/exports/noVideoYet.ts';
import { refuseProgram, renderFilePath } from '@vantora/exports/openRenders.ts';
import { ffmpegStatus } from '@vantora/ffmpeg/ffmpegStatus.ts';
import { cloudFitProblem } from '@vantora/studio-contracts/exports/cloudFit.ts';
import type { renderBridge } from '@vantora/studio-contracts/bridge/areas/render.ts';
import type { rendersBridge } from '@vantora/studio-contracts/bridge/areas/renders.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { CloudUpload } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { runFile } from '@vantora/system/process/runFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { track } from '@vantora/system/reports/track.ts';
import { handOver } from '@vantora/projects/handedPaths.ts';
import { basename, dirname, join } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import {
  offeredChoices,
  refuseUnofferedCloud,
  usualOrder,
  type ExportedProject,
} from '@vantora/exports/renderOrders.ts';
import { isPersonsPage } from '../server/isPersonsPage.ts';
import { askInWindow } from '../shell/askInWindow.ts';
import type { RenderService } from './renderService.ts';
import { vantoraCli } from '../vantoraCli.ts';

export interface HandlerParts {
  /** The person is setting an export of this project up. */
  readyFor: (project: Folder) => void;
  service: RenderService;
  host: Host;
  exported: (project: Folder) => Promise<ExportedProject>;
}

export function buildRenderHandlers({ readyFor, service, host, exported }: HandlerParts) {
  const { folder, picks, reads, renders } = service;
  const { shell } = host;
  const { open } = projectsOf(host);

  // Turns a film's name into its real path. A film that is gone and a drive that does not answer
  // are refused with different words, since the person can mend the second by connecting the
  // drive.
  async function fileOf(project: Folder, filename: string): Promise<string> {
    const found = await resolveExportFile(await open.check(project), filename, reads);
    if (found === 'missing')
      throw new Refusal("This video isn't where it was saved anymore. If you moved it, open it from where you put it.");
    if ('silentIn' in found)
      throw new Refusal(`${found.silentIn} does not answer. Check that its drive is connected, then try again.`);
    return found.real;
  }

  /** Once for each film and way. */
  const used = new Set<string>();
  function noteUsed(project: Folder, filename: string, how: 'played' | 'revealed') {
    // The report carries 16 characters of a hash instead of the path. Playing one film twice sends
    // one report; playing it and then revealing it sends two.
    const id = contentHash(join(project, filename)).slice(0, 16);
    if (!used.has(id + how)) track('desktop_export_used', { export_id: id, how });
    used.add(id + how);
  }

  /** What would go to the cloud, and what keeps the project from it. */
  async function cloudUpload(project: Folder): Promise<CloudUpload> {
    const { received } = await studioOf(host).received.roots(project);
    const dryRun = ['cloud', 'render', project, FILM_PAGE, '--dry-run', '--json', ...(received ? ['--received'] : [])];
    const { program, args, env } = vantoraCli(host, dryRun);
    const command = 'cloud render --dry-run';
    try {
      // The dry run may take a minute and print up to 4 << 20, which is 4,194,304. Beyond that, or
      // when the output is not JSON, the failure is noted and thrown on to the caller.
      const { stdout } = await runFile(program, args, { env, timeoutMs: 60_000, maxOutput: 4 << 20 });
      const upload = JSON.parse(stdout) as CloudUpload;
      const [missing] = upload.missing;
      // True when a part of the path starts with a dot and goes on with another character:
      // `media/.cache/a.mp4` counts as hidden, `../a.mp4` does not. Both kinds of slash split the
      // path, and the first missing file stands for the rest.
      const hidden = missing?.split(/[\\/]/).some((name) => /^\.[^.]/.test(name)) === true;
      if (missing !== undefined)
        noteError(new Error('a page names a file the project lacks'), 'cloudDryRun', { command, hidden });
      return upload;
    } catch (failure) {
      noteError(failure, 'cloudDryRun', { command });
      throw failure;
    }
  }

  /** Nobody is there to agree to a film without some of its files. */
  async function cloudProblem(project: Folder) {
    const [{ choices, film }, { leftOut, missing, tooBig }] = await Promise.all([
      offeredChoices(service, project),
      cloudUpload(project),
    ]);
    const facts = { ...(film && { film }), fps: choices.fps, tooBig, missing: missing.length > 0 };
    // A problem of fit is named before files that were left out, so `left-out` means that nothing
    // else stood in the way.
    return cloudFitProblem(facts) ?? (leftOut.length > 0 ? 'left-out' : undefined);
  }

  const render: Handlers<typeof renderBridge> = {
    'render:ffmpegStatus': ffmpegStatus,
    'render:exportFolder': async (_event, project) => folder.list(project && (await open.check(project))),
    'render:chooseExportFolder': async () => {
      const { current } = await folder.list();
      // A folder that is missing is not given to the dialog as its starting place.
      const at = current.missing ? {} : { at: current.path };
      const [chosen] = await inDialog(() => shell.dialogs.open({ title: 'Save films in', folder: true, ...at }));
      return chosen ? folder.choose(chosen) : null;
    },
    'render:useExportFolder': (_event, path) => folder.use(path),

    'render:finishedExports': async (_event, project) => {
      const downloads = await folder.downloadsFolder();
      const nameOf = (path: Folder) => (path === downloads ? 'Downloads' : basename(path));
      return listFinishedExports(await open.check(project), { reads, nameOf });
    },
    'render:exportChoices': async (_event, path) => {
      const project = await open.check(path);
      // Asking for the choices is what tells the app that an export is being set up.
      readyFor(project);
      return offeredChoices(service, project);
    },
    'render:exportPicks': async (_event, project) => picks.get(await open.check(project)) ?? {},
    'render:saveExportPicks': async (_event, path, changed) => {
      const project = await open.check(path);
      // What is sent replaces the kept picks whole instead of being merged into them, and an empty
      // object removes them.
      if (Object.keys(changed).length) picks.set(project, changed);
      else picks.delete(project);
    },
    'render:lastExport': async (_event, path) => {
      const project = await open.check(path);
      const last = await latestExport(project);
      if (!last) return null;
      const { fingerprint, id, settings } = last;
      // An export without a fingerprint is never called current, and then the project's signature
      // is not worked out at all.
      const current = fingerprint !== undefined && fingerprint === (await studioOf(host).signatureOf(project));
      return { id, filename: basename(last.path), current, settings };
    },
    'render:lastExportSettings': async (_event, project) =>
      (await latestExport(await open.check(project)))?.settings ?? null,

    'render:exportedVideo': async (event, path) => {
      if (typeof path !== 'string') throw new TypeError("exportedVideo takes a project's path.");
      const project = await open.check(path);
      const last = await latestFilmExportNow(project);
      const found = last && (await resolveExportFile(project, last.filename, reads));
      // The caller can tell three answers apart: null when there is no film to offer, `cancelled`
      // when the person declines, and the folder with the name once they agree. The path is handed
      // over only after that yes.
      if (!found || found === 'missing' || 'silentIn' in found) return null;
      const isMeant = await askInWindow(host, event, {
        message: `Use ${basename(found.real)} here?`,
        detail: 'It is the last film that was exported from that project.',
        yes: 'Use it',
        yesFirst: true,
      });
      if (!isMeant) return 'cancelled';
      handOver([found.real]);
      return { folder: dirname(found.real), name: basename(found.real) };
    },
    'render:openExport': async (_event, project, filename) => {
      // A film that could not be saved lies in the project itself.
      const isKept = filename.startsWith('renders/');
      const file = await (isKept ? renderFilePath(await open.check(project), filename) : fileOf(project, filename));
      // Waiting for this before the file is opened matters: if it refuses, the system is not asked
      // to open anything and no use is noted.
      await refuseProgram(file);
      await shell.desktop.openPath(file);
      noteUsed(project, filename, 'played');
    },
    'render:revealExport': async (_event, project, filename) => {
      const name = filename ?? (await latestExport(await open.check(project)))?.filename;
      if (!name) throw new Refusal('This project has no exported video yet.');
      await shell.desktop.reveal(await fileOf(project, name));
      noteUsed(project, name, 'revealed');
    },
    'render:revealExportFolder': async (_event, path, filename) => {
      // The dot ends the id, so a record `a1` matches `a1.mp4` but not `a12.mp4`.
      const made = (await listMeta(await open.check(path))).find(({ id }) => filename.startsWith(`${id}.`));
      const saved = made?.record.exportedTo && dirname(made.record.exportedTo);
      // A record may name anything, and the system would open it.
      const known = (await folder.list()).offered.find((one) => one.path === saved && !one.missing);
      // The folder from the record is shown only if it is among the offered ones and not missing.
      // Otherwise the current export folder is made ready and shown.
      await shell.desktop.reveal(known?.path ?? (await folder.ready()));
    },
    'render:saveLog': async (_event, jobId) => {
      // The export folder may be what has failed.
      const isRefused = renders.endOf(jobId)?.failed?.folderRefused;
      // Downloads takes the log both when the export folder was what refused the film and when it
      // cannot be made ready now.
      const at = isRefused ? undefined : await folder.ready().catch(() => undefined);
      return renders.saveLog(jobId, at ?? (await folder.downloadsFolder()));
    },
    'render:cloudArchive': async (_event, path) => {
      const project = await open.check(path);
      await refuseUnofferedCloud(service);
      return cloudUpload(project);
    },
  };

  const line: Omit<Handlers<typeof rendersBridge>, 'renders:batchEnded'> = {
    'renders:exportProject': async (event, path, target) => {
      if (typeof path !== 'string') throw new TypeError("exportProject takes a project's path.");
      // Wrong arguments reject the call. What fails inside the block below comes back as `error`
      // beside the path, so the caller still learns which project it belongs to.
      if (target !== 'mac' && target !== 'cloud') throw new TypeError('exportProject renders on mac or cloud.');
      try {
        if (target === 'cloud') await refuseUnofferedCloud(service, isPersonsPage(event));
        const project = await exported(path);
        if (await noVideoYet(project.dir)) throw new Refusal(STARTER_EXPORT_REFUSED);
        await folder.ready(project.dir);
        // A cloud export that does not fit is still made. With files left out, for example, the
        // order becomes one for `mac`, and the answer carries `onMac: 'left-out'` beside the job's
        // id.
        const onMac = target === 'cloud' ? await cloudProblem(project.dir) : undefined;
        const order = await usualOrder(service, project, 'home', onMac ? 'mac' : target);
        return { path, jobId: renders.start(order), ...(onMac && { onMac }) };
      } catch (failure) {
        return { path, error: (failure as Error).message };
      }
    },
    'renders:offersCloud': () => service.offersCloud(),
    'renders:current': async (_event, path) => {
      const project = await open.check(path);
      const failed = renders.failures().filter(({ projectPath }) => projectPath === project);
      // `linesOf` gives this project's entries and the number of others; failures are kept apart
      // from the line and filtered by project here.
      return { ...service.linesOf(project), failed };
    },
    'renders:cancel': async (_event, path, jobId) => {
      const project = await open.check(path);
      // The job must belong to the given project. An id from another project gets the same refusal
      // as an export that has ended.
      const isOwn = renders.entries().some((entry) => entry.jobId === jobId && entry.projectPath === project);
      if (!isOwn || !renders.cancel(jobId)) throw new Refusal('This export has already ended.');
    },
    'renders:dismiss': async (_event, path, id) => {
      const project = await open.check(path);
      renders.forget(id);
      await dismissExport(project, id);
    },
    'renders:reveal': async (_event, project) => shell.desktop.reveal(join(await open.check(project), 'renders')),
  };
  return { ...render, ...line };
}
