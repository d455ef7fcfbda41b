/*
 * Runs the preview routes through a real Hono app over a copy of one film in a temporary folder,
 * with every download refused. `start` builds all stores and caches anew over that same folder, so
 * a second call stands for a restart of the app. The tests share `dir`, `tokens` and `routes` and
 * depend on their order: each one changes files that the next ones see. Requests go through `ask`,
 * which also waits until the pages built so far are stored.
 */
import { FONTS_MISSED } from '@vantora/core/marks.ts';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Hono } from 'hono';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createProjectWrites } from '../files/projectWrites.ts';
import { createSignatures } from '../files/signature.ts';
import { createMediaFacts } from '../media/mediaFacts.ts';
import { createPlayableCopies } from '../media/playableCopies.ts';
import { createPreviewDocumentStore } from '../preview/documentStore.ts';
import { createFrameTokens } from '../preview/frameTokens.ts';
import { createPreviewFonts } from '../preview/previewFonts.ts';
import { createPreviewPages } from '../preview/previewPages.ts';
import { createPageBuilds } from '../preview/pageBuilds.ts';
import { createIdStamps } from '../preview/stampIds.ts';
import { installPreviewRoutes } from './previewRoutes.ts';
import { createProjectRoutes } from './projectRoutes.ts';

const films = fileURLToPath(new URL('../../../../dev/films', import.meta.url));
let base: string;
let dir: string;
let routes: Hono;
/**
 * Made outside `start`, so a restart within a test keeps the same tokens, and the tests take
 * theirs from the object that the routes check against.
 */
const tokens = createFrameTokens();
/** No answer waits for its page to be stored. */
const storing: Promise<void>[] = [];

/** A launch of the app. */
function start() {
  const media = createMediaFacts();
  const signatureOf = createSignatures();
  const libraryBase = '/library';
  const copies = createPlayableCopies({ factsOf: media.factsOf, onError() {} });
  // Rejects with a TypeError, as `fetch` does when the network fails, so no test hangs on a
  // connection.
  const fetchNothing = () => Promise.reject(new TypeError('offline'));
  const fontParts = { cacheFolder: join(base, 'fonts'), fetch: fetchNothing, warn() {} };
  const builds = createPageBuilds({
    ...fontParts,
    libraryBase,
    mediaFacts: media.forPreview,
    prepareCopy: copies.prepare,
  });
  const fonts = createPreviewFonts(fontParts);
  const stamp = createIdStamps();
  const pages = createPreviewPages({
    signatureOf,
    libraryBase,
    fonts,
    prepare: (project) => stamp(project, (_paths, write) => write()),
    build: builds.build,
    storeOf({ dir: folder }) {
      const store = createPreviewDocumentStore(folder, 'salt', 'secret');
      // Resolves before the store is done and leaves the real promise in `storing`, where `ask`
      // finds it. The spread keeps the store's other methods.
      return { ...store, write: async (key, page) => void storing.push(store.write(key, page)) };
    },
  });
  const parts = {
    listProjects: async () => [],
    findProject: async (id: string) => (id === 'film' ? { id, dir } : undefined),
    writes: createProjectWrites({ historyOf: async () => undefined }),
    // Gives the whole file whatever range was asked. A missing file would throw here instead of
    // giving undefined.
    serveFile: async (_request: Request, folder: string, path: string, headers: Record<string, string>) =>
      new Response(readFileSync(join(folder, path)), { headers }),
    onError() {},
  };
  const api = createProjectRoutes({ ...parts, signatureOf, tokens });
  installPreviewRoutes(api, { ...parts, pages, tokens, libraryBase, copies, fonts, media });
  // Replaces the shared `routes`, so whatever is asked after a second `start` meets the new
  // stores.
  routes = new Hono().route('/api', api);
}

async function ask(path: string, headers: Record<string, string> = {}) {
  const answer = await routes.request(`http://studio.localhost/api/projects/film/preview${path}`, { headers });
  // The restart test reads the stored page from disk right after asking, so the write must be over
  // by then. A write that failed rejects here and fails the test.
  await Promise.all(storing);
  return answer;
}

beforeAll(() => {
  base = mkdtempSync(join(tmpdir(), 'preview-'));
  dir = join(base, 'film');
  // The tests rewrite and delete files, so they work on a copy.
  cpSync(join(films, 'frames'), dir, { recursive: true });
  start();
});
afterAll(() => rmSync(base, { recursive: true }));

test('a film is built once for each state of its files, also over a restart', async () => {
  const first = await ask('/');
  const etag = first.headers.get('etag')!;
  const html = await first.text();
  expect([first.status, html.includes('Every frame counts'), html.includes(FONTS_MISSED)]).toEqual([200, true, false]);
  expect((await ask('/', { 'if-none-match': etag })).status).toBe(304);
  // The tag still matches, but an origin of `null` turns the 304 off and gets the page whole.
  const opaque = await ask('/', { 'if-none-match': etag, origin: 'null' });
  expect([opaque.status, opaque.headers.get('cache-control')]).toEqual([200, 'no-store']);
  // A capture has a tag of its own: `"x"` becomes `"x:capture"`, so neither form can be taken for
  // the other.
  expect((await ask('/?vna-capture')).headers.get('etag')).toBe(etag.replace(/"$/, ':capture"'));

  // Memory is empty from here on, while the stored page is still in the project's folder.
  start();
  const [stored] = readdirSync(join(dir, '.vantora/preview'));
  const file = join(dir, '.vantora/preview', stored!);
  const signed = readFileSync(file, 'utf8');
  writeFileSync(file, signed.replace('Every frame counts', 'Somebody was here'));
  expect(await (await ask('/')).text()).toBe(html); // signed for another page, so built anew

  const index = join(dir, 'index.html');
  writeFileSync(index, readFileSync(index, 'utf8').replace('Every frame counts', 'All frames count'));
  // The old tag is sent on purpose: a changed `index.html` must lead to a new tag and so to 200,
  // not 304.
  const changed = await ask('/', { 'if-none-match': etag });
  expect([changed.status, (await changed.text()).includes('All frames count')]).toEqual([200, true]);
});

test('a sealed frame reads its own project and nothing else', async () => {
  const token = tokens.tokenOf('film');
  mkdirSync(join(dir, '.aws'));
  for (const path of ['.env', '.aws/c.json', '.hidden.html']) writeFileSync(join(dir, path), 'secret');
  // The link's own name looks harmless, so a check of the name alone would let `.env` out.
  symlinkSync('.env', join(dir, 'linked.txt'));
  // Each row is a path and its expected status. `%2e` stands for a dot and `%2F` for a slash, so
  // these rows fail if paths are judged before decoding. Forty-three times `a` has the form of a
  // token but not the right value, so it is turned down by `tokens.matches`. `[1]` is valid JSON,
  // yet no object.
  for (const [path, status] of [
    [`/~${token}/`, 200],
    [`/~${token}/assets/numbered.mp4`, 200],
    [`/~${token}/comp/compositions/badge.html`, 200],
    [`/~${token}/.vantora/preview`, 404],
    [`/~${token}/.env`, 404],
    [`/~${token}/%2eaws/c.json`, 404],
    [`/~${token}/linked.txt`, 404],
    [`/~${token}/comp/.hidden.html`, 404],
    [`/~${token}/..%2F..%2Fsecret`, 403],
    [`/~${'a'.repeat(43)}/`, 404],
    ['/?variables=[1]', 400],
  ] as const)
    expect((await ask(path)).status, path).toBe(status);
  const page = await ask(`/~${token}`);
  expect(page.headers.get('access-control-allow-origin')).toBe('null');
  // The closing `$` matters: a further flag such as `allow-same-origin` would give the page a real
  // origin again, and the test would fail.
  expect(page.headers.get('content-security-policy')).toMatch(
    /connect-src \S+\/projects\/film\/preview\/ .*sandbox allow-scripts$/,
  );
  // Without a closing slash the page's own addresses need a base.
  expect(await page.text()).toContain(`<base href="~${token}/">`);
});

test.each(['assets/numbered.mp4', '../assets/numbered.mp4'])(
  'a page in a folder that the film does not show finds its files: %s',
  async (src) => {
    // The test runs once for each address, and without `recursive` the second run would fail on
    // the existing folder.
    mkdirSync(join(dir, 'clips'), { recursive: true });
    const root = '<div data-composition-id="one" data-width="90" data-height="160" data-start="0" data-duration="1">';
    writeFileSync(join(dir, 'clips/one.html'), `<!doctype html><body>${root}<video src="${src}"></video></div>`);
    const path = `/~${tokens.tokenOf('film')}/comp/clips/one.html`;
    const page = await (await ask(path)).text();
    const [, from] = /<base href="([^"]*)">/.exec(page)!;
    const [, written] = /<video[^>]* src="([^"]*)"/.exec(page)!;
    // Resolves as a browser does: the base against the page's address, then the video's address
    // against that base. Both spellings must end at the same file.
    const found = new URL(written!, new URL(from!, `http://studio.localhost/preview${path}`)).pathname;
    // `ask` puts `/preview` in front itself, so it is taken off here.
    expect((await ask(found.replace('/preview', ''))).status).toBe(200);
  },
);

test('a project without a film still answers the stage, and no picture is taken of it', async () => {
  // Nothing brings the film back, so a test that needs it has to stand before this one.
  rmSync(join(dir, 'index.html'));
  const page = await ask('/');
  expect([page.status, (await page.text()).includes('data-vna-runtime')]).toEqual([200, true]);
  expect((await ask('/?vna-capture')).status).toBe(404);
});
