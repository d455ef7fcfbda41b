/*
 * Serves stills, preview pages and the files they load for catalogue items. A name check runs
 * ahead of all the routes; then a still comes from the catalogue, a preview is read or built and
 * given this app's runtime, and the remaining paths are looked up in the item's installed folder.
 * Whatever is not found ends in the same plain 404.
 */
import { runtimeText } from '@vantora/core/build/runtimeText.ts';
import { RUNTIME_BOOTSTRAP_ATTR } from '@vantora/core/marks.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { filmConnections, filmPolicy } from '@vantora/studio-server/preview/filmPolicy.ts';
import type { Hono } from 'hono';
import { isItemName } from '@vantora/catalogue/catalogStills.ts';
import querystring from 'node:querystring';
import type { CatalogItems } from '../joints.ts';
import type { ServedFiles } from '../server/servedFiles.ts';
import type { ServerEnv } from '../server/slots.ts';

export interface CatalogRouteParts {
  /**
   * Asked anew on each request, since there may be no catalogue; the routes then answer 404.
   */
  items: () => CatalogItems | undefined;
  files: Pick<ServedFiles, 'serveFileWithRange' | 'serveProjectFile'>;
  /** A film as one file. */
  buildAlone: (folder: Folder) => Promise<string | null>;
}

const notFound = () => new Response('not found', { status: 404 });

/** Items come from others: their pages may do what films may. */
const sealedFor = (address: string) => ({
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': `frame-ancestors 'self'; ${filmPolicy([new URL('.', address).href], { sealed: true })}`,
  ...filmConnections,
  'cache-control': 'no-store',
});

/** An item's page is sealed, so what it loads comes without a proof; none of it is anybody's own. */
export function isCatalogPart({ method, url }: Request): boolean {
  // Takes what follows the item's name: /catalog/x/a/b.png gives a/b.png, while /catalog/x/ gives
  // undefined and is no part. The path is decoded before the comparison, so an escaped spelling of
  // preview does not count as a part either.
  const [, path] = /^\/catalog\/[^/]+\/(.+)/.exec(new URL(url).pathname) ?? [];
  return method === 'GET' && path !== undefined && querystring.unescape(path) !== 'preview';
}

/** An item may have been built by another version of the app, whose runtime the player does not speak with. */
async function withOwnRuntime(html: string): Promise<string> {
  const page = new HtmlDocument(html);
  // Old runtimes go first, as the new script bears the same attribute and would be removed too. It
  // is put at the start of the head so that it runs before the page's other scripts.
  for (const old of page.querySelectorAll(`script[${RUNTIME_BOOTSTRAP_ATTR}]`)) old.remove();
  page.head.prepend(page.createElement('script', { [RUNTIME_BOOTSTRAP_ATTR]: '1' }, await runtimeText()));
  return page.toString();
}

/** Pictures and playing previews of what can be added to films. */
export function installCatalogRoutes(routes: Hono<ServerEnv>, { items, files, buildAlone }: CatalogRouteParts): void {
  // Has to be registered before the routes, because Hono runs matching handlers in the order of
  // registration.
  routes.use('/catalog/:name/*', async ({ req }, next) => (isItemName(req.param('name')) ? next() : notFound()));

  routes.get('/catalog/:name/still.png', async (context) => {
    const file = await items()?.still(context.req.param('name'), context.req.query('k') ?? '');
    return (file && (await files.serveFileWithRange(context.req.raw, file, {}))) || notFound();
  });

  routes.get('/catalog/:name/preview', async (context) => {
    const [name, pick] = [context.req.param('name'), context.req.query('pick')];
    const { installed, picked } = items() ?? {};
    const folder = await installed?.(name);
    if (folder === undefined) return notFound();
    // The item's own preview.html wins; only a missing one leads to a build. An empty file is not
    // missing, so it builds nothing and ends as 404.
    const html = (await unlessMissing(readInside(folder, 'preview.html')))?.toString() ?? (await buildAlone(folder));
    const page = html && picked && pick !== undefined ? picked(html, name, pick) : html;
    return page ? new Response(await withOwnRuntime(page), { headers: sealedFor(context.req.url) }) : notFound();
  });

  // Stays last, since its pattern also matches still.png and preview.
  routes.get('/catalog/:name/*', async (context) => {
    const { name } = context.req.param();
    const folder = await items()?.installed(name);
    const { pathname } = new URL(context.req.url);
    // Cuts off the empty part, catalog and the name: /catalog/x/a/b%20c.png becomes a/b c.png. The
    // same decoded path is then checked and served, so both steps speak of one file.
    const path = querystring.unescape(pathname.split('/').slice(3).join('/'));
    // A sandboxed page has an opaque origin, which browsers send as the word null.
    const headers = { 'access-control-allow-origin': 'null' };
    if (!folder || !(await isShown(folder, path))) return notFound();
    return (await files.serveProjectFile(context.req.raw, folder, path, headers)) ?? notFound();
  });
}
