/*
 * Serves the app's films about itself, one on what a build brought and one for installing, with
 * the scripts, fonts and icon they load. Both pages go out sandboxed, so they run with an opaque
 * origin, and the files they fetch need headers that let such a page read them. The first page is
 * generated from data; the second is read from disk and gets its variables and the runtime written
 * into it. Their fonts come from one set of routes, which the install film reaches by a redirect.
 */
import { runtimeText } from '@vantora/core/build/runtimeText.ts';
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { Hono } from 'hono';
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { filmFonts } from '@vantora/studio-server/films/whatsNewFilm.data.ts';
import { whatsNewFilmHtml, type WhatsNewFilm } from '@vantora/studio-server/films/whatsNewFilm.ts';
import { rangedResponse } from '../../server/rangedResponse.ts';
import type { ServedFiles } from '../../server/servedFiles.ts';
import type { ServerEnv } from '../../server/slots.ts';
import { libraryFolder } from '../librarySource.ts';

export interface FilmRouteParts {
  /** What this build brought; nothing where nobody tells. */
  film: (build: string | undefined) => Promise<WhatsNewFilm | undefined>;
  /** The file of its page. */
  installFilm: string;
  /** The file of the app's sign, as SVG. */
  appMark: string;
  files: Pick<ServedFiles, 'serveFileWithRange'>;
}

/**
 * isFilmPart spells this path out again, so the two must change together.
 */
const runtimeUrl = '/whats-new/runtime.js';
const iconPixels = 512;
/**
 * Platforms not listed here are shown as mac.
 */
const platforms: Partial<Record<NodeJS.Platform, string>> = { win32: 'windows', linux: 'linux' };

/** They run sealed like every film, so what they load comes without a proof; none of it is anybody's own. */
export const isFilmPart = ({ method, url }: Request) =>
  method === 'GET' &&
  /^\/(?:whats-new\/(?:gsap\.min\.js|runtime\.js)|install-film\/icon\.png|(?:whats-new|install-film)\/fonts\/[\w.-]+)$/.test(
    new URL(url).pathname,
  );

/**
 * Fonts are fetched with CORS, and to a page with an opaque origin even this server is a foreign
 * one.
 */
const forFrames = { 'access-control-allow-origin': '*' };
const notFound = () => new Response('not found', { status: 404 });
const sealedPage = (html: string) =>
  new Response(html, {
    headers: {
      'content-type': 'text/html; charset=utf-8',
      'content-security-policy': 'sandbox allow-scripts',
      'cache-control': 'no-store',
    },
  });

function installFilmHtml(html: string, variables: { appName: string; platform: string; reducedMotion: boolean }) {
  const values = JSON.stringify(variables).replaceAll('<', '\\u003c');
  // The variables stand at the start of the head so that later scripts find them; the runtime
  // comes at the end of the body. The replacement for the head is a function because a plain
  // string would give signs like $& in a value a special meaning.
  return html
    .replace('<head>', () => `<head>\n    <script>window.__vantora = { getVariables: () => (${values}) };</script>`)
    .replace('</body>', () => `    <script src="${runtimeUrl}"></script>\n  </body>`);
}

/** The films that the app shows of itself. */
export function installFilmRoutes(
  routes: Hono<ServerEnv>,
  { film, installFilm, appMark, files }: FilmRouteParts,
): void {
  const serve = async (request: Request, file: string) =>
    (await files.serveFileWithRange(request, file, forFrames)) ?? notFound();

  routes.get('/whats-new/film', async ({ req }) => {
    const found = await film(req.query('build'));
    return found ? sealedPage(whatsNewFilmHtml(found, runtimeUrl)) : notFound();
  });
  routes.get('/install-film/', async ({ req }) => {
    // A file that cannot be read answers 404 instead of failing the request.
    const html = await readFile(installFilm, 'utf8').catch(() => undefined);
    const how = {
      appName: CHANNEL.name,
      platform: platforms[process.platform] ?? 'mac',
      reducedMotion: req.query('reduced') === '1',
    };
    return html === undefined ? notFound() : sealedPage(installFilmHtml(html, how));
  });
  // The redirect carries the CORS header as well, since browsers check each step of a cross-origin
  // fetch.
  routes.get('/install-film/fonts/:file', ({ req, body }) =>
    body(null, 302, { ...forFrames, location: `/whats-new/fonts/${encodeURIComponent(req.param('file'))}` }),
  );
  routes.get('/install-film/icon.png', async ({ req }) => {
    const drawn = await (
      await openPicture(appMark)
    )
      .resize(iconPixels)
      .png()
      .toBuffer()
      .catch(() => undefined);
    if (!drawn) return notFound();
    const icon = new Uint8Array(drawn);
    const headers = { ...forFrames, 'content-type': 'image/png' };
    // The last byte of a range is included, but subarray leaves its end out, hence the 1: bytes 0
    // to 99 become subarray(0, 100). Without a range, both ends are undefined and the whole icon
    // is sent.
    return rangedResponse(req.header('range'), icon.length, headers, (span) =>
      icon.subarray(span?.first, span && span.last + 1),
    );
  });
  routes.get('/whats-new/gsap.min.js', ({ req }) => serve(req.raw, join(libraryFolder, 'gsap.min.js')));
  routes.get(runtimeUrl, async ({ body }) =>
    body(await runtimeText(), 200, { 'content-type': 'text/javascript; charset=utf-8' }),
  );
  // Only the families listed get a route, so other names end as 404. The package's file is looked
  // up when a request comes, not at start.
  for (const [family, file] of Object.entries(filmFonts))
    routes.get(`/whats-new/fonts/${family}.woff2`, ({ req }) =>
      serve(req.raw, createRequire(import.meta.url).resolve(`@fontsource-variable/${family}/files/${file}.woff2`)),
    );
}
