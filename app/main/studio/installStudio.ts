/*
 * Joins the studio's services to the app: it builds the preview service and one set of route
 * parts, then registers bridge handlers, server slots, page hosts and listeners on the host. A
 * request names a project by id, findProject turns that into a folder, and the route groups share
 * this lookup, the lock sentence and the writes. Locks, tokens and past or shown folders live in
 * the studio service, which the guards and the hang watch take from the same host. What other
 * areas provide is asked of the joints when it is needed, as it may be missing at the start. A
 * second call would register everything again.
 */
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { presenceBridge } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { warmPageThread } from '@vantora/studio-server/preview/pageThread.ts';
import { createPreviewService } from '@vantora/studio-server/preview/previewService.ts';
import { installFileRoutes } from '@vantora/studio-server/routes/fileRoutes.ts';
import { installGsapRoutes } from '@vantora/studio-server/routes/gsapRoutes.ts';
import { installLintRoutes } from '@vantora/studio-server/routes/lintRoutes.ts';
import { installMediaEditRoutes } from '@vantora/studio-server/routes/mediaEditRoutes.ts';
import { installMediaRoutes } from '@vantora/studio-server/routes/mediaRoutes.ts';
import { installMutationRoutes } from '@vantora/studio-server/routes/mutationRoutes.ts';
import type { StudioParts } from '@vantora/studio-server/routes/parts.ts';
import { installPreviewRoutes } from '@vantora/studio-server/routes/previewRoutes.ts';
import { installRegistryRoutes } from '@vantora/studio-server/routes/registryRoutes.ts';
import { installSelectionRoutes } from '@vantora/studio-server/routes/selectionRoutes.ts';
import { installDraftRoutes } from '@vantora/studio-server/routes/draftRoutes.ts';
import { createProjectRoutes } from '@vantora/studio-server/routes/projectRoutes.ts';
import { installWriteRoutes } from '@vantora/studio-server/routes/writeRoutes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { previewSecret } from '@vantora/studio-server/preview/previewSecret.ts';
import { buildPreviewTierHandlers, watchPreviewTier } from '@vantora/studio-server/preview/previewTier.ts';
import { basename, join } from 'node:path';
import { lintOf } from '../lint/lintService.ts';
import { frameTokenAdmits } from '../server/frameToken.ts';
import { installHelper } from '../server/helper/installHelper.ts';
import { PAGE_BOOTSTRAP } from '../server/pageBootstrap.data.ts';
import { createProjectPages } from '../server/projectPages.ts';
import type { Host } from '../host.ts';
import { installCatalogRoutes, isCatalogPart } from './catalogRoutes.ts';
import { installFilmRoutes, isFilmPart } from './films/filmRoutes.ts';
import { installHangWatch } from './installHangWatch.ts';
import { installGuards } from './installGuards.ts';
import { buildHoverFrameHandlers } from './hoverFrames.ts';
import { installLibrary, isLibraryRequest, libraryBase, libraryFolder } from './librarySource.ts';
import { installThumbnailRoute } from '@vantora/studio-server/routes/thumbnailRoute.ts';
import { studioOf } from './studioService.ts';

/** The answer to the opening of a project leaves before its preview is built. */
const answerFirstMs = 20;

/** The projects' half of the server: their files, previews and histories. */
export function installStudio(host: Host): void {
  const { cleanup, files, joints, paths, server } = host;
  const studio = studioOf(host);
  const projects = () => joints.ask('projects');
  const { frameTokens: tokens, isBusy, past, settling, shown, signatureOf, writes } = studio;

  const secret = previewSecret(paths.data);

  // Answers false for a past state or a shown folder before anything is stamped, because && stops
  // there. The preview service, the helper and the idle listener share this one rule, so none of
  // them stamps a folder that is only there to be looked at.
  const prepare = async (project: Folder) => !past.has(project) && !shown.has(project) && settling.stamp(project);
  const onError = (failure: unknown) => noteError(failure, 'studio');
  // What an agent has added has no edit ids, and no hand could take it. The watch brings them to the film on the screen.
  joints.hear('idle', (project) => {
    // The listener does not wait for the stamping, so a failure is caught here; otherwise it would
    // be an unhandled rejection.
    if (projects()?.isWatched(project)) prepare(project).catch(onError);
  });
  const preview = createPreviewService({
    dataFolder: paths.data,
    secret,
    libraryBase,
    signatureOf,
    media: studio.media,
    prepare,
    copyHomeOf(project, path) {
      const home = past.homeOf(project, path);
      // Beside a look at the past a copy would be gone before it is done.
      return past.has(home) ? undefined : home;
    },
    log: host.log,
    onError,
  });
  cleanup.add(preview.end);
  cleanup.add(() => void studio.stills.end());

  const parts: StudioParts = {
    // The title is the last part of the folder's path: /films/Intro is listed as Intro. Without a
    // projects provider the list is empty.
    listProjects: async () => (projects()?.all() ?? []).map(({ id, dir }) => ({ id, dir, title: basename(dir) })),
    // The order counts: ids of past states, then shown folders, then the person's projects. The
    // first two are not awaited one by one, so they must answer at once; a promise would count as
    // found, and ?? would never reach the next.
    findProject: async (id) => past.find(id) ?? shown.find(id) ?? projects()?.byId(id),
    whyLocked: studio.whyLocked,
    writes,
    // Nobody waits for this work, so its failure goes to onError and not to the caller.
    prepareMedia: (project, path) => void preview.prepareMedia(project, path).catch(onError),
    onMoved: (project, from, to) =>
      studio.received.followMove(project, from, to).catch((failure: unknown) => noteError(failure, 'followFileChange')),
    serveFile: files.serveProjectFile,
    onError,
  };

  // The handler runs this check before its own try, so a refused folder rejects the call, while a
  // picture that fails gives null.
  host.handlers.add(
    buildHoverFrameHandlers({ pictures: studio.pictures, check: async (project) => projects()!.check(project) }),
  );
  host.handlers.add(studio.firstPicture.handlers);
  host.handlers.add({
    // The page's word is only the sign to look: which project a window shows is read from its address.
    'presence:project': () => void host.mainWindow.shown.look(),
  } satisfies Pick<Handlers<typeof presenceBridge>, 'presence:project'>);
  const tier = watchPreviewTier();
  cleanup.add(tier.stop);
  host.handlers.add(buildPreviewTierHandlers(tier));

  installGuards(host);
  // The helper gets the same secret, library address, project lookup and prepare as the preview
  // service and the routes here. A change to one of them has to reach both sides.
  const helper = installHelper(host, {
    start: { dataFolder: paths.data, libraryBase, previewSecret: secret },
    findProject: parts.findProject,
    prepare,
    frameTokens: tokens.all,
  });
  installHangWatch(host, isBusy);

  server.slot('projectApi', (routes) => {
    // Has to come before api is mounted: these addresses begin with /api as well, and Hono tries
    // routes in the order they were registered.
    installLibrary(routes, files);
    const api = createProjectRoutes({
      ...parts,
      signatureOf,
      tokens,
      nameOf: async (project) => projects()?.nameOf(project),
      pageOrigin: (name) => `http://${name}.page.localhost:${server.port}`,
    });
    installWriteRoutes(api, parts);
    installFileRoutes(api, parts);
    installMutationRoutes(api, parts);
    installGsapRoutes(api, parts);
    installMediaRoutes(api, parts);
    installMediaEditRoutes(api, { ...parts, media: studio.media });
    // The lint service is looked up at each lint, so building the routes does not need it yet.
    const lintProject = (project: Folder, signal: AbortSignal) => lintOf(host).lint({ project }, signal);
    installLintRoutes(api, { ...parts, signatureOf, lintProject });
    installSelectionRoutes(api, { ...parts, selections: studio.selections });
    installRegistryRoutes(api, { ...parts, registry: () => joints.ask('catalogItems')?.registry });
    installDraftRoutes(api, parts);
    // Later spreads win: a key that is in both parts and routeParts is taken from routeParts.
    installPreviewRoutes(api, { ...parts, ...preview.routeParts, tokens, homeOf: past.homeOf });
    installThumbnailRoute(api, { ...parts, ...preview.routeParts, pictures: studio.pictures });
    // Hono copies the routes that api holds at this moment. A group installed below this line
    // would not be served.
    routes.route('/api', api);
  });
  server.slot('catalog', (routes) =>
    installCatalogRoutes(routes, {
      // A function, so each use gets the catalogue that is provided then, or undefined while there
      // is none.
      items: () => joints.ask('catalogItems'),
      files,
      buildAlone: (folder) => preview.builds.alone(folder, libraryFolder),
    }),
  );
  server.slot('films', (routes) =>
    installFilmRoutes(routes, {
      film: async (build) => joints.ask('whatsNewFilm')?.(build),
      installFilm: join(paths.resources, 'install-film', 'index.html'),
      appMark: join(paths.pages, 'vantora.svg'),
      files,
    }),
  );
  server.addPageHost(
    createProjectPages({
      files,
      // The host name leads to a project id, and the id to a folder. Only the projects' own list
      // is searched, not past states or shown folders as in findProject. A name without an id
      // matches no project and gives undefined.
      folderOf: (name) =>
        projects()
          ?.all()
          .find(({ id }) => id === tokens.projectOfHost(name))?.dir,
      scripts: () => PAGE_BOOTSTRAP,
    }),
  );
  server.admit(isFilmPart);
  server.admit(isCatalogPart);
  server.admit(isLibraryRequest);
  // The token is looked up by project id for each request, so the comparison is with the one that
  // is current then.
  server.admit((request) => frameTokenAdmits(request, async (id) => tokens.currentOf(id)));

  joints.provide('takeBuildTimes', preview.builds.takeBuildTimes);
  // The listener ends once settling is done; the build only starts from the timer after that. If
  // settling fails, no build is planned.
  joints.hear('projectOpening', async (dir) => {
    warmPageThread();
    await settling.afterOpen(dir);
    // While the page lays out its editor. What fails here is told to the page when it asks.
    const build = () => preview.buildAhead({ id: projectIdOf(dir), dir }).catch(() => undefined);
    // After unref the waiting timer does not keep the process alive when the app quits within
    // these 20 milliseconds.
    setTimeout(() => void build(), answerFirstMs).unref();
  });
  // Queued film pages are dropped first, by project id. Then the files served by this process and
  // by the helper are closed side by side, and the listener is done only when both are: one
  // failure rejects it.
  joints.hear('projectMove', async (from) => {
    studio.filmPages.dropQueued(projectIdOf(from));
    await Promise.all([files.closeServedFiles(from), helper.closeServedFiles(from)]);
    return () => undefined;
  });
}
