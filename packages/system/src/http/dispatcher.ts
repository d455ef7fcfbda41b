import { Agent, type Dispatcher, ProxyAgent, Socks5ProxyAgent } from 'undici';

import { brotliTrusted, refuseBrotli } from './brotli.ts';
import { route } from './route.ts';

const limits = { connect: { timeout: 10_000 }, headersTimeout: 60_000, bodyTimeout: 60_000 };
const direct = new Agent(limits);
const proxies = new Map<string, Dispatcher>();

const routed = direct.compose((straight) => (options, handler) => {
  const address = new URL(options.path, options.origin);
  route(address)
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

/** Sends each request the way the person's proxy settings say; a proxy that is down is left out. */
export const dispatcher: Dispatcher = brotliTrusted ? routed : routed.compose(refuseBrotli);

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
