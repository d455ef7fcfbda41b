import { route } from './dispatcher.ts';
import { fromEnvironment } from './proxySettings.ts';

/** An agent's program has to reach this computer's own servers directly. */
const own = ['localhost', '127.0.0.1', '::1'];

/** The environment for an outside program that only knows proxies from there. `address` is what it will ask. */
export async function proxyEnvironment(env: NodeJS.ProcessEnv, address: string): Promise<NodeJS.ProcessEnv> {
  const set = fromEnvironment(env);
  const proxy = set.http || set.https ? undefined : await route(new URL(address)).catch(() => undefined);
  const named = set.http ?? set.https ?? proxy;
  // Few programs speak SOCKS.
  if (!named || (proxy && proxy.startsWith('socks'))) return env;
  const direct = [...new Set([...set.direct, ...own])].join(',');
  return {
    ...env,
    ...(proxy && { HTTPS_PROXY: proxy, HTTP_PROXY: proxy, ALL_PROXY: proxy }),
    NO_PROXY: direct,
    no_proxy: direct,
  };
}
