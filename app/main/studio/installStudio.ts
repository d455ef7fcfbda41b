import { heldAs } from '@vantora/agent-runtime/projects/projectHolds.ts';
import { createPlayableCopies } from '@vantora/studio-server/media/playableCopies.ts';
import { createPreviewFonts } from '@vantora/studio-server/preview/previewFonts.ts';
import { createPageBuilds } from '@vantora/studio-server/preview/pageBuilds.ts';
import { createPreviewPages } from '@vantora/studio-server/preview/previewPages.ts';
import { createPreviewDocumentStore } from '@vantora/studio-server/preview/documentStore.ts';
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
import { request } from '@vantora/system/http/request.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { createSettling } from '../history/settleProjects.ts';
import { lintOf } from '../lint/lintService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { frameTokenAdmits } from '../server/frameToken.ts';
import type { Host } from '../start/host.ts';
import { installCatalogRoutes } from './catalogRoutes.ts';
import { nameRequests, watchHangs } from './hangReports.ts';
import { buildHoverFrameHandlers } from './hoverFrames.ts';
import { installLibrary, isLibraryRequest, libraryBase, libraryFolder } from './librarySource.ts';
import { previewSecret } from './previewSecret.ts';
import { buildPreviewTierHandlers, watchPreviewTier } from './previewTier.ts';
import { installThumbnailRoute } from './thumbnailRoute.ts';
import { studioOf } from './studioService.ts';

/** The projects' half of the server: their files, previews and histories. */
export function installStudio(host: Host): void {
  const { cleanup, files, paths, server } = host;
  const studio = studioOf(host);
  const projects = projectsOf(host);
  const agents = agentsOf(host);
  const { frameTokens: tokens, histories, past, signatureOf, writes } = studio;
  const isBusy = (project: Folder) => agents.table.hasActive(project);

  const secret = previewSecret(paths.data);

  const settling = createSettling({ histories, writes, signatureOf, isBusy, log: host.log });
  async function prepare(project: Folder): Promise<void> {
    if (!past.has(project)) await settling.stamp(project);
  }

  const copies = createPlayableCopies({
    factsOf: studio.media.factsOf,
    onError: (failure) => noteError(failure, 'playableCopy'),
  });
  cleanup.add(copies.end);
  cleanup.add(() => void studio.stills.end());
  const fontParts = {
    cacheFolder: join(paths.data, 'fonts'),
    fetch: request as unknown as typeof fetch, // the same, through the person's proxy
    warn: host.log,
  };
  const builds = createPageBuilds({
    ...fontParts,
    libraryBase,
    mediaFacts: studio.media.forPreview,
    prepareCopy(project, path, variant) {
      const home = past.homeOf(project, path);
      // Beside a look at the past a copy would be gone before it is done.
      if (home !== project || !past.has(project)) copies.prepare(home, path, variant);
    },
    secondsOf: studio.media.secondsOf,
  });
  cleanup.add(builds.end);
  const fonts = createPreviewFonts(fontParts, builds.addFonts);
  const pages = createPreviewPages({
    fonts,
    prepare,
    build: builds.build,
    libraryBase,
    signatureOf,
    storeOf: ({ dir }) => createPreviewDocumentStore(dir, 'one', secret),
  });

  const parts: StudioParts = {
    listProjects: async () =>
      projects.open.all().map(({ id, dir }) => ({ id, dir, title: dir.slice(dir.lastIndexOf('/') + 1) })),
    async findProject(id) {
      const earlier = past.find(id);
      if (earlier) return earlier;
      const project = await projects.open.byId(id);
      if (!project) return undefined;
      const record = await projects.recents.find(project.dir);
      return { id, dir: project.dir, title: record?.name ?? project.dir.slice(project.dir.lastIndexOf('/') + 1) };
    },
    heldAs,
    writes,
    onMoved: (project, from, to) =>
      studio.received.followMove(project, from, to).catch((failure: unknown) => noteError(failure, 'followFileChange')),
    serveFile: files.serveProjectFile,
    onError: (failure) => noteError(failure, 'studio'),
  };

  host.handlers.add(buildHoverFrameHandlers({ pictures: studio.pictures, check: projects.open.check }));
  host.handlers.add(studio.firstPicture.handlers);
  const tier = watchPreviewTier();
  cleanup.add(tier.stop);
  host.handlers.add(buildPreviewTierHandlers(tier));

  server.slot('diagnostics', (routes) => void routes.use('/api/projects/*', nameRequests));
  const shownProject = () => projects.open.all().find(({ dir }) => projects.watches.isWatched(dir))?.dir;
  void host.mainWindow.opened.then(() => {
    const window = host.mainWindow.current;
    if (window) watchHangs(window, shownProject, host.log);
  });

  server.slot('projectApi', (routes) => {
    installLibrary(routes, files);
    const api = createProjectRoutes({ ...parts, signatureOf, tokens });
    installWriteRoutes(api, parts);
    installFileRoutes(api, parts);
    installMutationRoutes(api, parts);
    installGsapRoutes(api, parts);
    installMediaRoutes(api, parts);
    installMediaEditRoutes(api, { ...parts, media: studio.media });
    const lintProject = (project: Folder, signal: AbortSignal) => lintOf(host).lint({ project }, signal);
    installLintRoutes(api, { ...parts, signatureOf, lintProject });
    installSelectionRoutes(api, parts);
    installRegistryRoutes(api, { ...parts, registry: () => studio.catalogItems?.registry });
    installDraftRoutes(api, parts);
    installPreviewRoutes(api, {
      ...parts,
      pages,
      tokens,
      libraryBase,
      copies,
      fonts,
      media: studio.media,
      homeOf: past.homeOf,
    });
    installThumbnailRoute(api, { ...parts, pages, pictures: studio.pictures, media: studio.media });
    routes.route('/api', api);
  });
  server.slot('catalog', (routes) =>
    installCatalogRoutes(routes, {
      items: () => studio.catalogItems,
      files,
      buildAlone: (folder) => builds.alone(folder, libraryFolder),
    }),
  );
  server.admit(isLibraryRequest);
  server.admit((request) => frameTokenAdmits(request, async (id) => tokens.currentOf(id)));

  projects.bind({ repair: settling.afterOpen });
  projects.moves.join(async (from) => {
    await files.closeServedFiles(from);
    return () => undefined;
  });
}
