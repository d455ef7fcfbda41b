import { connect } from 'node:net';

import { Agent, type Dispatcher, ProxyAgent, Socks5ProxyAgent } from 'undici';

import { brotliTrusted, refuseBrotli } from './brotli.ts';
import { proxyFor, proxySettings } from './proxySettings.ts';

const limits = { connect: { timeout: 10_000 }, headersTimeout: 60_000, bodyTimeout: 60_000 };
const direct = new Agent(limits);
const proxies = new Map<string, Dispatcher>();
const reached = new Map<string, { at: number; answer: Promise<boolean> }>();
const reachedMs = 30_000;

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

/** The proxy that an address is asked through, if any. */
export async function route(address: URL): Promise<string | undefined> {
  const proxy = proxyFor(address, await proxySettings());
  return proxy && (await isUp(proxy)) ? proxy : undefined;
}

function proxyAgent(proxy: string): Dispatcher {
  const made =
    proxies.get(proxy) ??
    (proxy.startsWith('socks')
      ? new Socks5ProxyAgent(proxy, limits as object)
      : new ProxyAgent({ uri: proxy, ...limits }));
  proxies.set(proxy, made);
  return made;
}

function isUp(proxy: string): Promise<boolean> {
  const known = reached.get(proxy);
  if (known && Date.now() - known.at < reachedMs) return known.answer;
  const { hostname, port, protocol } = new URL(proxy);
  const usual = protocol === 'https:' ? 443 : protocol === 'http:' ? 80 : 1080;
  const answer = new Promise<boolean>((settle) => {
    const socket = connect({ host: hostname.replace(/^\[|\]$/g, ''), port: Number(port) || usual, timeout: 2000 });
    const tell = (up: boolean) => {
      socket.destroy();
      settle(up);
    };
    socket
      .once('connect', () => tell(true))
      .once('error', () => tell(false))
      // After a turn that took long, timers come before what has arrived meanwhile.
      .once('timeout', () => setImmediate(tell, false));
  });
  reached.set(proxy, { at: Date.now(), answer });
  return answer;
}
