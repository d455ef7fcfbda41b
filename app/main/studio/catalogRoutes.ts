import type { Registry } from '@vantora/studio-server/routes/registryRoutes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Hono } from 'hono';
import type { ServedFiles } from '../server/servedFiles.ts';
import type { ServerEnv } from '../server/slots.ts';

/** What the catalogue knows of its items. */
export interface CatalogItems {
  /** The file of an item's picture, of the given state. */
  still: (name: string, key: string) => Promise<string | undefined>;
  /** Where an item lies that has been fetched. */
  installed: (name: string) => Promise<Folder | undefined>;
  /** For agents and other programs. */
  registry: Registry;
}

export interface CatalogRouteParts {
  items: () => CatalogItems | undefined;
  files: Pick<ServedFiles, 'serveFileWithRange' | 'serveProjectFile'>;
  /** A film as one file. */
  buildAlone: (folder: Folder) => Promise<string | null>;
}

const notFound = () => new Response('not found', { status: 404 });

/** Items come from others: their pages run in a sandbox, in an origin of their own. */
const sealed = {
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': "sandbox allow-scripts; frame-ancestors 'self'",
  'cache-control': 'no-store',
};

/** Pictures and playing previews of what can be added to films. */
export function installCatalogRoutes(routes: Hono<ServerEnv>, { items, files, buildAlone }: CatalogRouteParts): void {
  routes.get('/catalog/:name/still.png', async (context) => {
    const file = await items()?.still(context.req.param('name'), context.req.query('k') ?? '');
    return (file && (await files.serveFileWithRange(context.req.raw, file, {}))) || notFound();
  });

  routes.get('/catalog/:name/preview', async (context) => {
    const folder = await items()?.installed(context.req.param('name'));
    if (folder === undefined) return notFound();
    const own = await unlessMissing(readInside(folder, 'preview.html'));
    const page = own ? own.toString('utf8') : await buildAlone(folder);
    return page === null ? notFound() : new Response(page, { headers: sealed });
  });

  routes.get('/catalog/:name/*', async (context) => {
    const { name } = context.req.param();
    const folder = await items()?.installed(name);
    const { pathname } = new URL(context.req.url);
    const path = decodeURIComponent(pathname.split('/').slice(3).join('/'));
    const headers = { 'access-control-allow-origin': 'null' };
    return (folder && (await files.serveProjectFile(context.req.raw, folder, path, headers))) || notFound();
  });
}
