import {
  CAPTURE_PARAM,
  PREVIEW_PROXY_BOX_PARAM,
  PREVIEW_PROXY_LIGHT_PARAM,
  PREVIEW_PROXY_PARAM,
  PREVIEW_PROXY_RETRY_PARAM,
  VARIABLES_PARAM,
} from '@vantora/core/marks.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Context, Hono } from 'hono';
import { basename } from 'node:path';
import { isListed, readFacts } from '../files/projectFiles.ts';
import { copyBox } from '../media/copyBox.ts';
import type { ProjectMediaFacts } from '../media/mediaFacts.ts';
import type { PlayableCopies } from '../media/playableCopies.ts';
import type { FrameTokens } from '../preview/frameTokens.ts';
import { intoHead } from '../preview/pageAdditions.ts';
import { fontsFolder, type PreviewFonts } from '../preview/previewFonts.ts';
import type { PreviewPages } from '../preview/previewPages.ts';
import type { PreviewRequest } from '../preview/buildPreview.ts';
import type { ServedProject, StudioParts } from './parts.ts';
import { checkPath, projectOf, Refused } from './projectRequest.ts';

const caching = { 'cache-control': 'private, no-cache' };

/** Lets a frame without an origin read what it was given: its token proves that it may. */
const framed = {
  'access-control-allow-origin': 'null',
  'access-control-expose-headers': 'content-length, content-range, accept-ranges, etag',
  vary: 'Origin',
};

/** A film may run its own code and load its own files and libraries, in an origin of its own. */
function policyFor(address: URL, project: ServedProject, libraryBase: string): string {
  const own = `${address.origin}/api/projects/${encodeURIComponent(project.id)}/preview/`;
  const library = `${new URL(libraryBase, address.origin).href}/`;
  return [
    "default-src 'none'",
    `script-src 'unsafe-inline' 'unsafe-eval' blob: ${own} ${library} https:`,
    `style-src 'unsafe-inline' ${own} https:`,
    `img-src ${own} data: blob: https:`,
    `media-src ${own} data: blob: https:`,
    `font-src ${own} data: https:`,
    `connect-src ${own} ${library} data: blob: https: wss:`,
    'worker-src blob:',
    "frame-src 'none'",
    "form-action 'none'",
    `base-uri ${own}`,
    'sandbox allow-scripts',
  ].join('; ');
}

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

export interface PreviewRouteParts extends StudioParts {
  pages: PreviewPages;
  tokens: FrameTokens;
  libraryBase: string;
  fonts: Pick<PreviewFonts, 'sheet'>;
  copies: Pick<PlayableCopies, 'copyOf'>;
  media: Pick<ProjectMediaFacts, 'factsOf'>;
  /** The folder beside which copies of this file are kept. */
  homeOf?: (project: Folder, path: ProjectPath) => Folder;
}

export function installPreviewRoutes(routes: Hono, parts: PreviewRouteParts): void {
  const { pages, tokens, libraryBase, copies, fonts, media, homeOf = (project) => project } = parts;

  async function servePage(context: Context, project: ServedProject, path: string, base: string): Promise<Response> {
    const variables = readVariables(context.req.query(VARIABLES_PARAM));
    const capture = context.req.query(CAPTURE_PARAM) !== undefined;
    const request = { path, capture, ...(variables && { variables }) };
    const tag = await pages.tagOf(project, request);
    const headers = { ...caching, etag: tag };
    if (context.req.header('if-none-match') === tag) return new Response(null, { status: 304, headers });
    const page = await pages.pageFor(project, request, tag);
    if (page === null) return new Response('not found', { status: 404 });
    const html = base === '' ? page.html : intoHead(page.html, `<base href="${escapeAttribute(base, '"')}">`);
    return new Response(html, {
      headers: {
        ...(page.isWhole ? headers : { 'cache-control': 'no-store' }),
        'content-type': 'text/html; charset=utf-8',
        'content-security-policy': policyFor(new URL(context.req.url), project, libraryBase),
        'referrer-policy': 'no-referrer',
        'x-content-type-options': 'nosniff',
      },
    });
  }

  /** The copy that a browser can play, where one is asked for; nothing when none can be made. */
  async function playablePath(context: Context, { dir }: ServedProject, path: string): Promise<string | undefined> {
    const asked = context.req.query(PREVIEW_PROXY_PARAM);
    if (asked === undefined) return path;
    const facts = await media.factsOf(dir, path);
    const variant = asked === 'h264' || asked === 'vp8' ? asked : facts?.video?.hasAlpha ? 'vp8' : 'h264';
    const again = context.req.query(PREVIEW_PROXY_RETRY_PARAM) !== undefined;
    const isLight = context.req.query(PREVIEW_PROXY_LIGHT_PARAM) !== undefined;
    const box = copyBox(context.req.query(PREVIEW_PROXY_BOX_PARAM), isLight);
    return copies
      .copyOf(homeOf(dir, path), path, variant, context.req.raw.signal, { again, box })
      .catch((failure: unknown) => {
        if (!context.req.raw.signal.aborted) parts.onError(failure);
        return undefined;
      });
  }

  async function serveFile(context: Context, project: ServedProject, named: string): Promise<Response> {
    const wanted = await checkPath(project, named);
    if (!isListed(wanted)) return new Response('not found', { status: 404 });
    const path = await playablePath(context, project, wanted);
    const home = path === wanted ? project.dir : homeOf(project.dir, wanted);
    const facts = path === undefined ? undefined : await readFacts(home, path);
    if (!facts || path === undefined) return new Response('not found', { status: 404 });
    // A copy's name stands for its content; its time only tells when it was last used.
    const etag = path === wanted ? `"${facts.size}-${facts.modifiedAtMs}"` : `"${basename(path)}"`;
    const headers = { ...caching, etag };
    if (context.req.header('if-none-match') === etag) return new Response(null, { status: 304, headers });
    const answer = await parts.serveFile(context.req.raw, home, path, headers);
    return answer ?? new Response('not found', { status: 404 });
  }

  async function serve(context: Context): Promise<Response> {
    const project = await projectOf(context, parts);
    const { pathname } = new URL(context.req.url);
    // The address is "…/preview", a token or none, and what of the project is wanted.
    const [, written = ''] = /\/projects\/[^/]+\/preview(\/.*)?$/.exec(pathname) ?? [];
    const [, token, inside = ''] = /^\/~([\w-]{43})(\/.*)?$/.exec(written) ?? [undefined, undefined, written];
    if (token !== undefined && !tokens.matches(project.id, token)) return new Response('not found', { status: 404 });

    const rest = decodeURIComponent(inside.slice(1));
    let answer: Response;
    if (rest === '' || rest === 'index.html') {
      // Without a closing slash the page's own addresses would lead one folder too high.
      const base = inside === '' ? `${token === undefined ? 'preview' : `~${token}`}/` : '';
      answer = await servePage(context, project, 'index.html', base);
    } else if (/^comp\/.+\.html?$/i.test(rest)) {
      const path = await checkPath(project, rest.slice('comp/'.length), { mustExist: true });
      answer = await servePage(context, project, path, '../'.repeat(rest.split('/').length - 1));
    } else if (rest.startsWith(`${fontsFolder}/`)) {
      const sheet = await fonts.sheet(rest.slice(fontsFolder.length + 1));
      const headers = { 'content-type': 'text/css; charset=utf-8', 'cache-control': 'no-store' };
      answer = new Response(sheet ?? 'not found', { status: sheet === undefined ? 404 : 200, headers });
    } else answer = await serveFile(context, project, rest);
    if (token === undefined) return answer;
    const headers = new Headers(answer.headers);
    for (const [name, value] of Object.entries(framed)) headers.set(name, value);
    headers.set('referrer-policy', 'no-referrer');
    return new Response(answer.body, { status: answer.status, headers });
  }

  routes.get('/projects/:id/preview', serve);
  routes.get('/projects/:id/preview/*', serve);
}
