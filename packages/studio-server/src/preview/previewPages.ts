import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { runtimeText } from '@vantora/core/build/runtimeText.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createHash } from 'node:crypto';
import { studioDiagnosticStage } from '../diagnostics/operations.ts';
import type { SignatureOf } from '../files/signature.ts';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';
import type { ServedProject } from '../routes/parts.ts';
import type { PreviewRequest } from './buildPreview.ts';
import { createSceneSignatures } from './sceneSignature.ts';
import type { PreviewDocumentStore } from './documentStore.ts';
import type { FontedPage, PreviewFonts } from './previewFonts.ts';

export type PreviewPage = Omit<FontedPage, 'later'>;

const kept = 4;
/** How long a page that misses fonts is shown before they are asked for again. */
const unfinishedMs = 60_000;

export interface PreviewPagesParts {
  /** Null where the project has no such page. */
  build: (project: Folder, request: PreviewRequest) => Promise<string | null>;
  /** Where pages load the timeline library from; ends without a slash. */
  libraryBase: string;
  signatureOf: SignatureOf;
  fonts: Pick<PreviewFonts, 'add'>;
  /** Puts the project's pages in order before they are shown; may write them. False: it has not. Nothing: not now. */
  prepare: (project: Folder) => Promise<unknown>;
  storeOf: (project: ServedProject) => PreviewDocumentStore | undefined;
  log?: (line: string) => void;
}

const keyOf = ({ id }: ServedProject, tag: string) => `${id}\n${tag}`;
const shortHash = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 12);

/** Built pages, by everything that they depend on. */
export function createPreviewPages(parts: PreviewPagesParts) {
  const pages = createRecentlyUsed<PreviewPage>({ count: kept });
  const building = new Map<string, Promise<PreviewPage | null>>();
  const sceneSignatureOf = createSceneSignatures();
  const prepared = new Map<Folder, string>();
  const library = `:gsap:${shortHash(parts.libraryBase)}`;
  /** Another build of the app makes other pages: each has a folder of its own, except when run from source. */
  let app: Promise<string> | undefined;
  const appTag = () => (app ??= runtimeText().then((runtime) => `:app:${shortHash(import.meta.url + runtime)}`));

  async function signatureOf(project: Folder): Promise<string> {
    const found = await parts.signatureOf(project);
    if (prepared.get(project) === found) return found;
    const wrote = await parts.prepare(project);
    const signature = wrote === false ? found : await parts.signatureOf(project);
    if (wrote !== undefined) prepared.set(project, signature);
    return signature;
  }

  async function tagOf(
    { dir }: ServedProject,
    { path, mount = '', variables, capture }: PreviewRequest,
  ): Promise<string> {
    const whole = await signatureOf(dir);
    const signature = path === FILM_PAGE ? whole : await sceneSignatureOf(dir, path, whole, mount);
    const values = variables ? `:variables:${shortHash(JSON.stringify(variables))}` : '';
    const scene = path === FILM_PAGE ? '' : `:scene:${shortHash(path + mount)}`;
    return `"preview:${signature}${library}${await appTag()}${scene}${values}${capture ? ':capture' : ''}"`;
  }

  async function build(project: ServedProject, request: PreviewRequest, tag: string): Promise<PreviewPage | null> {
    const key = keyOf(project, tag);
    const html = await studioDiagnosticStage('bundle', null, () => parts.build(project.dir, request)).catch(
      (failure: Error) => {
        parts.log?.(`[studio-server] bundle failed: ${failure.message}`);
        throw failure;
      },
    );
    if (html === null) return null;
    // It may hold a later state than its tag names; kept, it would be shown when an undo brings that tag back.
    if ((await tagOf(project, request)) !== tag) {
      const { html: fonted } = await parts.fonts.add(html, { waits: request.capture });
      return { html: fonted, isWhole: false };
    }
    /** The film's own page is what opens first after a restart. */
    const store = async (page: PreviewPage) => {
      const isFilm = request.path === FILM_PAGE && !request.variables && !request.capture;
      if (page.isWhole && isFilm) await parts.storeOf(project)?.write(key, page.html);
    };
    const { later, ...page } = await studioDiagnosticStage('fonts', html.length, () =>
      parts.fonts.add(html, { waits: request.capture }),
    );
    later?.then((fonted) => store(fonted.isWhole ? pages.keep(key, fonted) : fonted)).catch(() => undefined); // it is built again
    void store(page);
    if (!page.isWhole) setTimeout(() => pages.get(key) === page && pages.forget(key), unfinishedMs).unref();
    return pages.keep(key, page);
  }

  return {
    tagOf,

    /** Requests for the same page share one build. */
    async pageFor(project: ServedProject, request: PreviewRequest, tag: string): Promise<PreviewPage | null> {
      const key = keyOf(project, tag);
      const known = pages.get(key);
      if (known) return known;
      const stored = await parts.storeOf(project)?.read(key);
      if (stored) return pages.keep(key, { html: stored, isWhole: true });
      const done = building.get(key) ?? build(project, request, tag).finally(() => building.delete(key));
      building.set(key, done);
      return done;
    },
  };
}

export type PreviewPages = ReturnType<typeof createPreviewPages>;
