import { Agent, type Dispatcher, ProxyAgent, Socks5ProxyAgent } from 'undici';

import { brotliTrusted, refuseBrotli } from './brotli.ts';
import { assertPublic, publicLookup } from './publicOnly.ts';
import { route } from './route.ts';

const limits = { connect: { timeout: 10_000 }, headersTimeout: 60_000, bodyTimeout: 60_000 };
const direct = new Agent(limits);
const proxies = new Map<string, Dispatcher>();

type FindWay = (address: URL) => Promise<string | undefined>;

function routedOver(agent: Agent, findWay: FindWay): Dispatcher {
  const routed = agent.compose((straight) => (options, handler) => {
    findWay(new URL(options.path, options.origin))
      .then((proxy) => {
        if (proxy) proxyAgent(proxy).dispatch(options, handler);
        else straight(options, handler);
      })
      .catch((failure: Error) => {
        // The controller belongs to a connection, and there is none yet.
        handler.onResponseError?.(undefined as unknown as Dispatcher.DispatchController, failure);
      });
    return true;
  });
  return brotliTrusted ? routed : routed.compose(refuseBrotli);
}

/** Sends each request the way the person's proxy settings say; a proxy that is down is left out. */
export const dispatcher: Dispatcher = routedOver(direct, route);

/** For addresses that strangers write: it reaches neither this computer nor its network, whatever leads there. */
export const publicDispatcher: Dispatcher = routedOver(
  new Agent({ ...limits, connect: { ...limits.connect, lookup: publicLookup } }),
  async (address) => {
    const proxy = await route(address);
    await assertPublic(address, { isNamedElsewhere: proxy !== undefined });
    return proxy;
  },
);

/** For a server that works for minutes before it says anything: its silence ends nothing. */
export const patientDispatcher: Dispatcher = dispatcher.compose(
  (dispatch) => (options, handler) => dispatch({ ...options, headersTimeout: 0, bodyTimeout: 0 }, handler),
);

function proxyAgent(proxy: string): Dispatcher {
  const made =
    proxies.get(proxy) ??
    (proxy.startsWith('socks')
      ? new Socks5ProxyAgent(proxy, limits as object)
      : new ProxyAgent({ uri: proxy, ...limits }));
  proxies.set(proxy, made);
  return made;
}
