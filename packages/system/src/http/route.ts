/*
 * Chooses the way for an address: the proxy that the settings name, if a connection to it
 * succeeds, else none. The answer about each proxy, up or down, is kept for 30 seconds, and calls
 * in the meantime share even a check that is still running.
 */
import { connect } from 'node:net';

import { proxyFor, proxySettings } from './proxySettings.ts';

const reached = new Map<string, { at: number; answer: Promise<boolean> }>();
const reachedMs = 30_000;

/** The proxy that an address is asked through, if any. */
export async function route(address: URL): Promise<string | undefined> {
  const proxy = proxyFor(address, await proxySettings());
  return proxy && (await isUp(proxy)) ? proxy : undefined;
}

function isUp(proxy: string): Promise<boolean> {
  const known = reached.get(proxy);
  if (known && Date.now() - known.at < reachedMs) return known.answer;
  const { hostname, port, protocol } = new URL(proxy);
  // A URL drops the usual port of HTTP and HTTPS, so an empty one is filled in here.
  const usual = protocol === 'https:' ? 443 : protocol === 'http:' ? 80 : 1080;
  const answer = new Promise<boolean>((settle) => {
    const socket = connect({ host: hostname.replace(/^\[|\]$/g, ''), port: Number(port) || usual, timeout: 2000 });
    // Only the first call settles: a connection that arrives before the delayed `false` still
    // counts as up.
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
