import { route } from './route.ts';
import { fromEnvironment } from './proxySettings.ts';

/** An agent's program has to reach this computer's own servers directly. */
const own = ['localhost', '127.0.0.1', '::1'];
const freshMs = 60_000;
const routes = new Map<string, { at: number; proxy?: string | undefined }>();

/** The environment for an outside program that only knows proxies from there. `address` is what it will ask. */
export function proxyEnvironment(env: NodeJS.ProcessEnv, address: string, findRoute = route): NodeJS.ProcessEnv {
  const set = fromEnvironment(env);
  const direct = [...new Set([...set.direct, ...own])].join(',');
  const exempt = { NO_PROXY: direct, no_proxy: direct };
  if (set.http || set.https) return { ...env, ...exempt };
  const proxy = lastRoute(address, findRoute);
  // Few programs speak SOCKS.
  if (!proxy || proxy.startsWith('socks')) return env;
  return { ...env, HTTPS_PROXY: proxy, HTTP_PROXY: proxy, ALL_PROXY: proxy, ...exempt };
}

/** No start waits for the system: it is asked again meanwhile, for the next one. */
function lastRoute(address: string, findRoute: typeof route): string | undefined {
  const known = routes.get(address) ?? { at: -Infinity };
  routes.set(address, known);
  if (Date.now() - known.at > freshMs && URL.canParse(address)) {
    known.at = Date.now();
    void findRoute(new URL(address))
      .catch(() => undefined)
      .then((proxy) => (known.proxy = proxy));
  }
  return known.proxy;
}
