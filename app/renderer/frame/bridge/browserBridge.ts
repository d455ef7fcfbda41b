import { tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { decodeValue, encodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { hasBridge } from './desktop.ts';
import { buildTabDesktop } from './tabDesktop.ts';
import { hearTabEvents } from './tabEvents.ts';

/** In the tab's own storage: a reload has no code in its address any more, another tab must not inherit the key. */
const keyPlace = 'vna-tab-key';

let inBrowserTab = false;

/** Whether this page runs in an ordinary browser tab instead of an app window. */
export function isBrowserBridge(): boolean {
  return inBrowserTab;
}

/** Must run before anything reads `desktop` or asks the server for something. */
export function installBrowserBridge(): void {
  if (hasBridge()) return;
  const address = new URL(location.href);
  const code = address.searchParams.get('code');
  const kept = sessionStorage.getItem(keyPlace);
  if (!code && !kept) return;

  if (code) {
    address.searchParams.delete('code');
    history.replaceState(history.state, '', address);
  }
  const key = code ? openSession(code, kept) : Promise.resolve(kept!);
  // Every call reports it to whoever made the call.
  key.catch(() => {});

  inBrowserTab = true;
  globalThis.fetch = withBridgeAuth(globalThis.fetch.bind(globalThis), key);
  globalThis.desktop = buildTabDesktop({ call: callBridgeOverHttp, listen: hearTabEvents() }) as Desktop;
}

/** A code is good for one session; when it is spent (a page restored by the browser), the tab's last key may still be. */
async function openSession(code: string, kept: string | null): Promise<string> {
  const answer = await fetch(tabBridgePaths.session, { method: 'POST', body: code });
  const text = await answer.text();
  if (answer.ok) {
    sessionStorage.setItem(keyPlace, text);
    return text;
  }
  if (kept) return kept;
  throw new Error(text || `The app answered ${answer.status}`);
}

/** Requests to the page's own origin wait for the tab's key and carry it; all others pass untouched. */
function withBridgeAuth(send: typeof fetch, key: Promise<string>): typeof fetch {
  return async (input, options) => {
    const request = input instanceof Request ? input : undefined;
    const address = new URL(request?.url ?? String(input), location.href);
    if (address.origin !== location.origin) return send(input, options);
    const headers = new Headers(options?.headers ?? request?.headers);
    headers.set('authorization', `Bearer ${await key}`);
    return send(input, { ...options, headers, credentials: 'same-origin' });
  };
}

async function callBridgeOverHttp(channel: string, args: unknown[]): Promise<unknown> {
  const answer = await fetch(tabBridgePaths.call, {
    method: 'POST',
    headers: { 'content-type': 'application/octet-stream' },
    body: encodeValue([channel, ...args]),
  });
  if (answer.status === 200) return decodeValue(new Uint8Array(await answer.arrayBuffer()));
  if (answer.status === 422) throw decodeValue(new Uint8Array(await answer.arrayBuffer()));
  throw new Error((await answer.text()) || `The app answered ${answer.status}`);
}
