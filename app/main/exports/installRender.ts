/*
 * Joins the export service to the rest of the app: the window's handlers, the project routes,
 * quitting, and the joints through which other areas ask. One service is taken from the host and
 * handed to these parts, so they act on the same line of exports. When an export ends, the service
 * calls the two listeners set here, which tell the windows and count the film. In the other
 * direction, quitting, signing out and moving a project reach into the line to stop, drop or
 * readdress its exports.
 */
import { noteError } from '@vantora/system/reports/noteError.ts';
import { filmProject } from '@vantora/exports/filmProject.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { basename } from 'node:path';
import { projectsOf } from '../projects/projectService.ts';
import type { Host } from '../host.ts';
import { createExportCounts } from './exportCounts.ts';
import { installReadyRenderer } from './installReadyRenderer.ts';
import { buildRenderHandlers } from './renderHandlers.ts';
import { createRenderRoutes } from './renderRoutes.ts';
import { rendersOf } from './renderService.ts';
import { installRuntimesRoute } from './runtimesRoute.ts';

/** Exports on this computer: their line, their folder and what they left. */
export function installRender(host: Host): void {
  const { emit, files, handlers, joints, quit, server } = host;
  const service = rendersOf(host);
  const { renders, workFolders } = service;
  const projects = projectsOf(host);

  // The id and the name both come from the checked folder, not from the path as given. A project
  // without a record among the recents is called by its folder's name.
  async function exported(path: Folder) {
    const dir = await projects.open.check(path);
    const record = await projects.recents.find(dir);
    return { id: projectIdOf(dir), dir, name: record?.name ?? basename(dir) };
  }

  const readyFor = installReadyRenderer(host, service);
  handlers.add(buildRenderHandlers({ readyFor, service, host, exported }));
  installRuntimesRoute(host);
  server.slot('projectApi', (routes) => {
    const findProject = async (id: string) => {
      const project = await projects.open.byId(id);
      return project && exported(project.dir);
    };
    routes.route('/api', createRenderRoutes({ service, findProject, serveFile: files.serveFileWithRange }));
  });

  // An export that neither completed nor was cancelled is sent with both flags false. The loudness
  // and the note are added for a complete one alone.
  service.onEnd(({ job, status, failed }) =>
    emit('renders:ended', {
      id: job.id,
      projectPath: job.options.project.dir,
      complete: status === 'complete',
      cancelled: status === 'cancelled',
      ...(failed && { error: failed.error, failed }),
      ...(status === 'complete' && { audioLoweredDb: job.state.audioLoweredDb, note: job.state.note }),
      entry: job.options.entry,
    }),
  );

  const counts = createExportCounts(host, service);
  service.onEnd(({ job, status }) => {
    if (status !== 'complete') return;
    counts.count(job.options.project.dir).catch((failure: unknown) => noteError(failure, 'countExports'));
  });

  quit.hold({
    name: 'exports',
    holds: () => renders.atStake().length > 0,
    projects: renders.atStake,
    question: 'An export is running. Quit and stop it?',
    keep: 'Keep exporting',
    stop: () => renders.cancelAll('quit'),
  });
  quit.step('work', 'exports', async () => {
    await Promise.all([renders.cancelAll('quit'), service.ready.end()]);
  });
  joints.provide('filmProject', (project, file, how) => filmProject(project, file, { ...service.filming, ...how }));
  joints.hear('accountWork', () => ({
    kind: 'exports',
    count: renders.running(),
    stop: () => renders.cancelAll('sign-out'),
  }));
  joints.hear('work', () => (renders.running() > 0 ? 'the export' : undefined));
  joints.hear('projectMove', async (from) => {
    // Refusing here comes before anything is moved. The function that is returned takes the
    // outcome: no new place drops the project's exports, the same place changes nothing, and
    // another place is passed on to the line and then to the kept cloud films.
    if (renders.isRendering(from)) throw new Refusal('This project is being exported. Try again when that is done.');
    return (at) => {
      if (at === undefined) return renders.drop(from);
      if (at === from) return undefined;
      renders.moved(from, at);
      return service.keptClouds.moved(from, at);
    };
  });
  // Runs at the start and again when the account joint speaks, because collecting does nothing
  // while there is no payer.
  const collect = () =>
    void host.mainWindow.opened
      .then(service.collectClouds)
      .catch((failure: unknown) => noteError(failure, 'collectClouds'));
  collect();
  joints.hear('account', collect);
  void host.mainWindow.opened.then(() => {
    // Both read much of the disk, so they wait until the first window has been drawn.
    const later = setTimeout(() => {
      Promise.all([service.browser.fetch(), counts.catchUp()]).catch((failure: unknown) =>
        noteError(failure, 'exportsCatchUp'),
      );
    }, 10_000).unref();
    // The timer is unreferenced, so it does not keep the process alive, and cleanup clears it if
    // the app closes within those ten seconds.
    host.cleanup.add(() => clearTimeout(later));
  });
  workFolders.sweep().catch((failure: unknown) => noteError(failure, 'renderFramesSweep'));
}
