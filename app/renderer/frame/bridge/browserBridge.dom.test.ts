/*
 * Runs the browser bridge against a stubbed `fetch` that plays the server. The stub trades the
 * code 'good' for a key once, then notes each other request with its path, key and decoded body.
 * The tests open an address, install the bridge and judge it by what arrived. The spent flag
 * outlives `reload`, which is how a second use of the code would show.
 */
import { tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import { decodeValue, encodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserBridge } from './browserBridge.ts';

/** The server's side: one code that is good once, and what it was sent. */
let sent: { path: string; key: string | null; body?: unknown }[];
let spent: boolean;

async function answer(input: RequestInfo | URL, options?: RequestInit): Promise<Response> {
  const path = new URL(String(input), location.href).pathname;
  const key = new Headers(options?.headers).get('authorization');
  if (path === tabBridgePaths.session) {
    // The session path is answered before anything is noted, so `sent` holds no exchange of a
    // code.
    if (spent || options?.body !== 'good') return new Response('This link has been used.', { status: 403 });
    spent = true;
    return new Response('KEY');
  }
  // Noted before the key is checked, so a request that is refused can be examined too.
  sent.push({ path, key, ...(options?.body && { body: decodeValue(options.body as Uint8Array) }) });
  if (key !== 'Bearer KEY') return new Response('forbidden', { status: 403 });
  return new Response(encodeValue(new Uint8Array([1, 2])));
}

beforeEach(() => {
  sent = [];
  spent = false;
  vi.stubGlobal('fetch', answer);
});
afterEach(() => {
  vi.unstubAllGlobals();
  // One case checks that `desktop` is absent, so none may be left from an earlier test.
  Reflect.deleteProperty(globalThis, 'desktop');
  sessionStorage.clear();
  history.replaceState(null, '', '/');
});

/** What a reload leaves: the tab's storage and address. */
function reload() {
  Reflect.deleteProperty(globalThis, 'desktop');
  // A new page starts with a plain `fetch`, so whatever the last install did to it is undone
  // first. `sessionStorage` stays.
  vi.stubGlobal('fetch', answer);
  installBrowserBridge();
}

test('a link works once, leaves the address, and the tab lives on through reloads', async () => {
  history.replaceState(null, '', '/?host=1&code=good&project=p1');
  installBrowserBridge();
  // The code alone is taken out; the other parameters keep their values and order.
  expect(location.search).toBe('?host=1&project=p1');
  expect(await desktop.voices.list(undefined as never)).toEqual(new Uint8Array([1, 2]));
  // The argument `undefined` has to survive the encoding and keep its place in the list.
  expect(sent).toEqual([{ path: tabBridgePaths.call, key: 'Bearer KEY', body: ['voices:list', undefined] }]);

  reload();
  await desktop.projects.list();
  // One call before the reload and one after. The code was spent by then, so the second went
  // through with a key the tab had kept.
  expect(sent).toHaveLength(2);
});

test.each([
  { why: 'a spent link says so at the first call', address: '/?code=old', refusal: 'This link has been used.' },
  { why: 'a page without a link has no bridge', address: '/', refusal: undefined },
])('$why', async ({ address, refusal }) => {
  history.replaceState(null, '', address);
  // Installing does not throw for a spent link; the refusal, in the server's words, comes with the
  // first call.
  installBrowserBridge();
  if (refusal) await expect(desktop.projects.list()).rejects.toThrow(refusal);
  else expect('desktop' in globalThis).toBe(false);
});

test('only the own origin gets the key', async () => {
  history.replaceState(null, '', '/?code=good');
  installBrowserBridge();
  await fetch('https://elsewhere.example/clip', { headers: { accept: 'video/mp4' } });
  await fetch('/library/abc');
  // The stub answers 403 without a key, but `fetch` does not reject for that, so both requests are
  // made and noted in order.
  expect(sent.map(({ key }) => key)).toEqual([null, 'Bearer KEY']);
});
