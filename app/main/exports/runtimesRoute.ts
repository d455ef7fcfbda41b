/*
 * Answers requests under RUNTIMES_PATH on the app's server. The admission rule lets such a request
 * in by the key in its query, and the route then has ensureRuntime see to the named runtime. The
 * answer is sent only once that has ended, well or badly.
 */
import { isSame } from '@vantora/runs/runRights.ts';
import { ensureRuntime, isRuntime, RUNTIMES_PATH } from '@vantora/system/packs/runtimes.ts';
import { withApiOperation } from '@vantora/system/reports/withApiOperation.ts';
import type { Host } from '../host.ts';
import { runtimesKey } from '../vantoraCli.ts';

/** The app fetches tools for the programs that it has started, so that its cache has one writer. */
export function installRuntimesRoute({ log, paths, server }: Pick<Host, 'log' | 'paths' | 'server'>): void {
  server.admit(({ url }) => {
    const { pathname, searchParams } = new URL(url);
    return pathname.startsWith(RUNTIMES_PATH) && isSame(searchParams.get('key') ?? '', runtimesKey);
  });
  server.slot('runtimes', (routes) => {
    routes.get(`${RUNTIMES_PATH}:name`, async (context) => {
      const name = context.req.param('name');
      // The name comes from the URL, so an unknown one ends here as a 404 and does not reach
      // ensureRuntime.
      if (!isRuntime(name)) return context.json({ error: 'No such runtime.' }, 404);
      const env = {
        VANTORA_DESKTOP_DATA: paths.data,
        VANTORA_RESOURCES: paths.resources,
        VANTORA_PACK_LIST: process.env.VANTORA_PACK_LIST,
      };
      try {
        // The request's own signal goes along, so that ensureRuntime can learn of an aborted
        // request.
        await withApiOperation('runtimes:get', () => ensureRuntime(name, { env, signal: context.req.raw.signal }));
        return context.json({ ok: true });
      } catch (failure) {
        const { message } = failure as Error;
        log(`[runtimes] ${name}: ${message}`);
        return context.json({ error: message }, 500);
      }
    });
  });
}
