/*
 * Serves a project's preview: its film page, single compositions, font sheets and files, with or
 * without a token in the address. `serve` finds the project, checks the token, decodes the rest of
 * the path and hands it to the branch that fits. The answer then passes `unlessOtherKind`, and
 * with a token it is wrapped once more with the headers a frame without an origin needs. Pages and
 * files carry a tag, so that a browser whose copy is current gets a 304 without a body.
 */
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { CAPTURE_PARAM, PREVIEW_PROXY_PARAM, VARIABLES_PARAM } from '@vantora/core/marks.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Context, Hono } from 'hono';
import { basename } from 'node:path';
import { readFacts } from '../files/projectFiles.ts';
import { isShown } from '../files/shownFiles.ts';
import { filmConnections, filmPolicy } from '../preview/filmPolicy.ts';
import type { FrameTokens } from '../preview/frameTokens.ts';
import { intoHead } from '../preview/pageAdditions.ts';
import { fontsFolder, type PreviewFonts } from '../preview/previewFonts.ts';
import type { PreviewPages } from '../preview/previewPages.ts';
import type { PreviewRequest } from '../preview/buildPreview.ts';
import type { ServedProject, StudioParts } from './parts.ts';
import { codecHeaders, playablePath, type PlayableParts } from './playableAnswer.ts';
import { checkPath, projectOf, Refused } from './projectRequest.ts';

/**
 * `no-cache` lets the browser keep an answer but makes it ask with the tag before each use;
 * `private` keeps it out of shared caches.
 */
const caching = { 'cache-control': 'private, no-cache' };

/** Lets a frame without an origin read what it was given: its token proves that it may. */
const framed = {
  'access-control-allow-origin': 'null',
  'access-control-expose-headers':
    'content-length, content-range, accept-ranges, etag, retry-after, x-vna-proxy-progress, x-vna-codec, x-vna-why',
  vary: 'Origin',
};

const scriptLoads = new Set(['script', 'worker', 'sharedworker', 'serviceworker', 'audioworklet', 'paintworklet']);

/** A film that loads a file as a script or a style sheet could read by its errors what it has no right to. */
async function unlessOtherKind({ headers }: Request, answer: Response): Promise<Response> {
  // The pattern takes `cross-site` and `same-site`, but not `same-origin` or `none`. A request
  // with neither header counts as the studio's own.
  const isForeign =
    headers.get('origin') === 'null' || /^(?:cross|same)-site$/.test(headers.get('sec-fetch-site') ?? '');
  const load = headers.get('sec-fetch-dest') ?? '';
  const wanted = scriptLoads.has(load) ? /^(?:text|application)\/(?:java|ecma)script\b/i : /^text\/css\b/i;
  // `ok` covers 200 to 299, so a 404 or a 304 passes as it is. Loads for other uses, such as a
  // video or a picture, are not checked.
  const isChecked = isForeign && answer.ok && (scriptLoads.has(load) || load === 'style');
  if (!isChecked || wanted.test(answer.headers.get('content-type') ?? '')) return answer;
  // Nobody will read this body, so whatever feeds it is told to stop.
  await answer.body?.cancel();
  return new Response(null, { status: 403, headers: { 'cache-control': 'no-store' } });
}

/**
 * `{"a":1}` is returned as it is, while `[1]`, `null`, `3` and text that is no JSON all reach the
 * throw at the end. Only the outer shape is looked at.
 */
function readVariables(text: string | undefined): PreviewRequest['variables'] {
  if (text === undefined) return undefined;
  try {
    const values: unknown = JSON.parse(text);
    if (typeof values === 'object' && values !== null && !Array.isArray(values))
      return values as PreviewRequest['variables'];
  } catch {
    // told below
  }
  throw new Refused(400, 'variables must be a JSON object');
}

export interface PreviewRouteParts extends StudioParts, PlayableParts {
  pages: PreviewPages;
  tokens: Pick<FrameTokens, 'matches'>;
  libraryBase: string;
  fonts: Pick<PreviewFonts, 'sheet'>;
  /** The folder beside which copies of this file are kept. */
  homeOf?: (project: Folder, path: ProjectPath) => Folder;
}

export function installPreviewRoutes(routes: Hono, parts: PreviewRouteParts): void {
  // Unless the host says otherwise, copies are kept with the project itself.
  const { pages, tokens, libraryBase, fonts, media, homeOf = (project) => project } = parts;

  async function servePage(context: Context, project: ServedProject, path: string, base: string): Promise<Response> {
    const variables = readVariables(context.req.query(VARIABLES_PARAM));
    const capture = context.req.query(CAPTURE_PARAM) !== undefined;
    const mount = context.req.query('mount');
    // Fields that were not asked for are left out instead of being set to undefined; an empty
    // `mount` counts as not asked for.
    const request = { path, capture, ...(mount && { mount }), ...(variables && { variables }) };
    // The tag comes before the page, so a browser with a current copy is answered without
    // `pageFor`. The same tag is then passed on for the page it names.
    const tag = await pages.tagOf(project, request);
    const headers = { ...caching, etag: tag };
    // A script of a film that asks for a page gets it whole, and no browser keeps it for others.
    const isOpaque = context.req.header('origin') === 'null';
    if (!isOpaque && context.req.header('if-none-match') === tag) return new Response(null, { status: 304, headers });
    const page = await pages.pageFor(project, request, tag);
    if (page === null) return new Response('not found', { status: 404 });
    // The base depends on the address used, not on the film, so it is added after `pageFor` and is
    // no part of `request`.
    const html = base === '' ? page.html : intoHead(page.html, `<base href="${escapeAttribute(base, '"')}">`);
    const { origin } = new URL(context.req.url);
    // In a content security policy a path that ends in a slash covers everything below it, so both
    // closing slashes are needed.
    const own = [
      `${origin}/api/projects/${encodeURIComponent(project.id)}/preview/`,
      `${new URL(libraryBase, origin).href}/`,
    ];
    // A page that is not whole goes out without its tag and is not kept, so the next request asks
    // for it afresh.
    return new Response(html, {
      headers: {
        ...(page.isWhole && !isOpaque ? headers : { 'cache-control': 'no-store' }),
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': filmPolicy(own, { sealed: true }),
        ...filmConnections,
        'referrer-policy': 'no-referrer',
        'x-content-type-options': 'nosniff',
      },
    });
  }

  async function serveFile(context: Context, project: ServedProject, named: string): Promise<Response> {
    const wanted = await checkPath(project, named);
    // A file that is not shown gets the same answer as one that does not exist, so nobody learns
    // that it is there.
    if (!(await isShown(project.dir, wanted))) return new Response('not found', { status: 404 });
    const asksCopy = context.req.query(PREVIEW_PROXY_PARAM) !== undefined;
    const home = asksCopy ? homeOf(project.dir, wanted) : project.dir;
    // Gives either the path of a copy or still within `home`, or a finished answer, such as 202
    // while the copy is being made.
    const path = asksCopy ? await playablePath(parts, context.req.raw, { folder: home, path: wanted }) : wanted;
    if (path instanceof Response) return path;
    const facts = await readFacts(home, path);
    if (!facts) return new Response('not found', { status: 404 });
    // A copy's name stands for its content; its time only tells when it was last used.
    const etag = path === wanted ? `"${facts.size}-${facts.modifiedAtMs}"` : `"${basename(path)}"`;
    // The codec headers come last, so their `no-store` replaces `no-cache`. They describe the
    // project's own file even when a copy is sent.
    const headers = { ...caching, etag, ...(await codecHeaders(media, context.req.raw, project.dir, wanted)) };
    // A file of 2048 bytes changed at 1000 ms has the tag `"2048-1000"`, so a new size or a new
    // time ends the match.
    if (context.req.header('if-none-match') === etag) return new Response(null, { status: 304, headers });
    const answer = await parts.serveFile(context.req.raw, home, path, headers);
    return answer ?? new Response('not found', { status: 404 });
  }

  async function serve(context: Context): Promise<Response> {
    const project = await projectOf(context, parts);
    const { pathname } = new URL(context.req.url);
    // The address is "…/preview", a token or none, and what of the project is wanted.
    const [, written = ''] = /\/projects\/[^/]+\/preview(\/.*)?$/.exec(pathname) ?? [];
    // `/~`, 43 characters and `/a.mp4` give the token and `/a.mp4`. Anything else, also a token of
    // another length, falls back to no token, with all of `written` taken as the path.
    const [, token, inside = ''] = /^\/~([\w-]{43})(\/.*)?$/.exec(written) ?? [undefined, undefined, written];
    // A token counts for one project only, and it is checked before any file is touched.
    if (token !== undefined && !tokens.matches(project.id, token)) return new Response('not found', { status: 404 });

    // Decoded before the branches below look at it, so `%2eaws` is judged as `.aws`.
    const rest = decodePath(inside.slice(1));
    let answer: Response;
    if (rest === '' || rest === FILM_PAGE) {
      // Without a closing slash the page's own addresses would lead one folder too high.
      const base = inside === '' ? `${token === undefined ? 'preview' : `~${token}`}/` : '';
      // `…/preview` gets the base `preview/`, and a token without a closing slash gets `~`, the
      // token and a slash.
      answer = await servePage(context, project, FILM_PAGE, base);
    } else if (/^comp\/.+\.html?$/i.test(rest)) {
      const path = await checkPath(project, rest.slice('comp/'.length), { mustExist: true });
      // One step up for each folder: `comp/clips/one.html` has three parts and gets `../../`,
      // which leads from `comp/clips/` to the root of the preview.
      answer = await servePage(context, project, path, '../'.repeat(rest.split('/').length - 1));
    } else if (rest.startsWith(`${fontsFolder}/`)) {
      const sheet = await fonts.sheet(rest.slice(fontsFolder.length + 1));
      const headers = { 'content-type': 'text/css; charset=utf-8', 'cache-control': 'no-store' };
      answer = new Response(sheet ?? 'not found', { status: sheet === undefined ? 404 : 200, headers });
    } else answer = await serveFile(context, project, rest);
    // Stands after all branches, so pages, font sheets and files go through the same check.
    answer = await unlessOtherKind(context.req.raw, answer);
    if (token === undefined) return answer;
    const headers = new Headers(answer.headers);
    for (const [name, value] of Object.entries(framed)) headers.set(name, value);
    headers.set('referrer-policy', 'no-referrer');
    // The body is handed on unread, so a long file still streams, and the status stays, which byte
    // ranges need.
    return new Response(answer.body, { status: answer.status, headers });
  }

  // A frame without an origin asks before it sends a header of its own.
  routes.options('/projects/:id/preview/*', (context) =>
    context.body(null, 204, { ...framed, 'access-control-allow-headers': '*', 'access-control-max-age': '3600' }),
  );
  routes.get('/projects/:id/preview', serve);
  routes.get('/projects/:id/preview/*', serve);
}
