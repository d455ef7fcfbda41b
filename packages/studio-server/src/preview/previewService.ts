import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { request } from '@vantora/system/http/request.ts';
import { join } from 'node:path';
import type { SignatureOf } from '../files/signature.ts';
import type { ProjectMediaFacts } from '../media/mediaFacts.ts';
import { createPlayableCopies } from '../media/playableCopies.ts';
import type { ServedProject } from '../routes/parts.ts';
import { createPreviewDocumentStore } from './documentStore.ts';
import { createPageBuilds } from './pageBuilds.ts';
import { endPageThread } from './pageThread.ts';
import { createPreviewFonts } from './previewFonts.ts';
import { createPreviewPages } from './previewPages.ts';

export interface PreviewServiceParts {
  dataFolder: Folder;
  /** Signs the pages that are kept beside projects. */
  secret: string | undefined;
  libraryBase: string;
  signatureOf: SignatureOf;
  media: ProjectMediaFacts;
  prepare: (project: Folder) => Promise<unknown>;
  /** Where copies of a film are kept; nothing where none should be begun unasked. */
  copyHomeOf?: (project: Folder, path: ProjectPath) => Folder | undefined;
  log: (line: string) => void;
  onError: (failure: unknown) => void;
}

/** All that stands behind the preview routes, put together. */
export function createPreviewService(parts: PreviewServiceParts) {
  const { libraryBase, media, log, copyHomeOf = (project) => project } = parts;
  const copies = createPlayableCopies({ factsOf: media.factsOf, onError: parts.onError });
  const fontParts = {
    cacheFolder: join(parts.dataFolder, 'fonts'),
    fetch: request as unknown as typeof fetch, // the same, through the person's proxy
    warn: log,
  };
  const builds = createPageBuilds({
    ...fontParts,
    libraryBase,
    mediaFacts: media.forPreview,
    prepareCopy(project, path, variant) {
      const home = copyHomeOf(project, path);
      if (home !== undefined) copies.prepare(home, path, variant);
    },
  });
  const fonts = createPreviewFonts(fontParts, builds.addFonts);
  const pages = createPreviewPages({
    ...parts,
    fonts,
    build: builds.build,
    storeOf: ({ dir }) => createPreviewDocumentStore(dir, 'one', parts.secret),
  });
  return {
    builds,
    /** What a film will ask about a video as soon as it names it, and its copy where it needs one. */
    async prepareMedia(project: Folder, path: ProjectPath): Promise<void> {
      const variant = (await media.forPreview(project, [path])).codecs[path]?.variant;
      if (variant) copies.prepare(project, path, variant);
    },
    /** Has the film's page ready for the first who asks. */
    async buildAhead(project: ServedProject): Promise<void> {
      const film = { path: FILM_PAGE, capture: false };
      await pages.pageFor(project, film, await pages.tagOf(project, film));
    },
    routeParts: { pages, libraryBase, copies, fonts, media },
    end() {
      copies.end();
      endPageThread();
    },
  };
}
