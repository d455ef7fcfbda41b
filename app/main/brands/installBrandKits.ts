/*
 * Registers the kit handlers and a route that serves brand media to pages.
 */
import type { Host } from '../host.ts';
import { brandsOf } from './brandService.ts';
import { buildKitFileHandlers } from './kitFileHandlers.ts';
import { buildKitHandlers } from './kitHandlers.ts';

/**
 * Used for the addresses given to pages and for the route below, which must agree.
 */
const mediaPath = '/api/brand-media/';

/** The kits of the person's workspace, for the pages. */
export function installBrandKits(host: Host): void {
  const { files, handlers, server } = host;
  const brands = brandsOf(host);
  handlers.add(buildKitHandlers(host, brands, (name) => mediaPath + name));
  handlers.add(buildKitFileHandlers(host, brands));
  server.slot('projectApi', (routes) =>
    routes.get(`${mediaPath}:name`, async (context) => {
      const file = brands.media.fileOf(context.req.param('name'));
      const headers = { 'cache-control': 'private, max-age=3600' };
      // An unknown name gives no file, and so ends as not found. Answers may stay in the browser
      // for 3600 seconds, one hour.
      const answer = file && (await files.serveFileWithRange(context.req.raw, file, headers));
      return answer || context.notFound();
    }),
  );
}
