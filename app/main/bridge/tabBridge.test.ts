/*
 * Drives the tab bridge over real HTTP, from link code to cookie to key to calls and events. One
 * registry of stub handlers, one session store, one bridge and one server are set up before the
 * tests and shared by those that open tabs. Each of these opens its own tab with `openTab`, so
 * sessions do not mix. The last test needs no server: it works on session stores of its own, with
 * a clock moved by hand.
 */
import { readTabEvents, tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { decodeValue, encodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createReadKey } from '../server/readKey.ts';
import { createStudioServer, type StudioServer } from '../server/studioServer.ts';
import { createRegistry } from './registry.ts';
import { createTabBridge } from './tabBridge.ts';
import { createTabSessions, parseKeptSessions, type KeptSession } from '../server/tabSessions.ts';

const registry = createRegistry();
const tabs = createTabSessions();
const bridge = createTabBridge({ registry, tabs });
let folder: string;
let server: StudioServer;

beforeAll(async () => {
  // Whoever only takes notes of calls changes no answer.
  registry.onCall(() => {
    // Thrown for each call that reaches a handler, so every expected answer below also shows that
    // the registry catches it.
    throw new Error('no room for notes');
  });
  // The names have to be real channels, because `add` throws for one that no bridge table lists.
  registry.add({
    'projects:list': () => [{ name: 'Demo', bytes: new Uint8Array([1, 2]) }],
    'projects:facts': (_event: CallEvent, project: string) => project,
    'projects:open': () => Promise.reject(new Refusal('This project lies on a drive that is not connected.')),
    'projects:rename': () => Promise.reject(new Error('SQLITE_BUSY /home/me/film')),
    'projects:reveal': () => 'shown',
    'agent:run': () => 'started',
    'agent:promote': () => true,
    'drafts:read': () => 'a draft',
  });
  folder = await mkdtemp(join(tmpdir(), 'vantora-tab-'));
  server = createStudioServer({
    portFile: join(folder, 'port'),
    windowOrigin: 'http://studio.localhost',
    readKey: createReadKey(),
    tabs,
    admitsWindow: () => false,
    keep: writeFile,
    folderOf: async () => undefined,
  });
  bridge.install(server);
  // Gives `openTab` a page to load at `/`, whose answer carries the session's cookie.
  server.slot('pages', (routes) => routes.get('*', (context) => context.text('page')));
  await server.start();
});
// The bridge goes first, which ends its pages and their timers. The folder goes last, because the
// server was given a port file inside it.
afterAll(async () => {
  bridge.close();
  await server.stop();
  await rm(folder, { recursive: true });
});

/**
 * Goes the way of a browser with a fresh link. The page has to be loaded before the key is asked
 * for, since `takeKey` wants a link that was opened and the cookie which that opening set.
 */
async function openTab(scope: { projectPath?: string } = {}) {
  const at = (path: string) => new URL(path, server.baseUrl);
  const code = tabs.mintLinkCode(scope);
  const page = await fetch(at(`/?code=${code}`));
  // Keeps only `name=value` from before the first semicolon. Node's `fetch` stores no cookies, so
  // it is sent by hand below.
  const cookie = page.headers.get('set-cookie')!.split(';')[0]!;
  const key = await (
    await fetch(at(tabBridgePaths.session), { method: 'POST', body: code, headers: { cookie } })
  ).text();
  const headers = { authorization: `Bearer ${key}` };
  return {
    async call(...message: unknown[]) {
      const answer = await fetch(at(tabBridgePaths.call), { method: 'POST', body: encodeValue(message), headers });
      const value = decodeValue(new Uint8Array(await answer.arrayBuffer()));
      if (answer.status === 200) return value;
      // A failed call carries its failure encoded in the body. Throwing it again lets tests use
      // `rejects` as if the handler had been called directly.
      throw value;
    },
    events: async (signal: AbortSignal) => (await fetch(at(tabBridgePaths.events), { headers, signal })).body!,
  };
}

// Rows have either an `answer` or a `failure` of name and pattern. 'projects:reveal' has a handler
// and is still refused, because the table does not open it to tabs. 'constructor' shows that a
// name found on every plain object is not taken for a channel.
test.each([
  {
    why: 'an answer with bytes',
    message: ['projects:list'],
    answer: [{ name: 'Demo', bytes: new Uint8Array([1, 2]) }],
  },
  {
    why: 'a refusal word for word',
    message: ['projects:open', '/a'],
    failure: ['Refusal', /^This project lies on a drive/],
  },
  {
    why: 'the message alone of any other failure',
    message: ['projects:rename', '/a', 'b'],
    failure: ['Error', /^SQLITE_BUSY \/home\/me\/film$/],
  },
  { why: 'what needs a window', message: ['projects:reveal', '/a'], failure: ['Refusal', /own window only/] },
  { why: 'no channel of that name', message: ['constructor'], failure: ['Refusal', /own window only/] },
])('a tab gets $why', async ({ message, answer, failure }) => {
  const tab = await openTab();
  if (answer) return expect(await tab.call(...message)).toEqual(answer);
  const [name, words] = failure as [string, RegExp];
  await expect(tab.call(...message)).rejects.toMatchObject({ name, message: expect.stringMatching(words) as string });
});

test('a link for one project neither asks nor hears of another', async () => {
  const tab = await openTab({ projectPath: '/films/one' });
  // 'projects:facts' is allowed to project links, so only its first argument decides: the link's
  // own path passes and '/films/two' does not. The four calls further down are on no list for such
  // links and fail even where they name '/films/one'.
  expect(await tab.call('projects:facts', '/films/one')).toBe('/films/one');
  await expect(tab.call('projects:facts', '/films/two')).rejects.toThrow('one project only');
  // It may be in a program's hands, which would say yes to its own requests.
  for (const call of [
    ['projects:list'],
    ['agent:run', '/films/one', 'go'],
    ['agent:promote', 'job'],
    ['drafts:read', 'chat', '/films/one'],
  ])
    await expect(tab.call(...call), call[0]).rejects.toThrow('a link for another program');

  const leaving = new AbortController();
  const heard: unknown[] = [];
  // The stream has to be open before anything is emitted, because `emit` reaches only the streams
  // open at that moment and keeps nothing for later ones.
  const listening = readTabEvents(await tab.events(leaving.signal), (channel, payload) => {
    heard.push([channel, payload]);
    if (channel === 'projects:changed') leaving.abort();
  });
  // Names no project, so this link gets the version without email and name. Of the three that
  // follow, the first belongs to another project, and 'ui:navigate' names the right one but is not
  // for tabs. The last is heard and ends the listening, so anything let through wrongly would
  // already stand in `heard`.
  bridge.emit('account:event', { state: 'signed-in', email: 'al@films.test', name: 'Al' });
  bridge.emit('projects:changed', { path: '/films/two' });
  bridge.emit('ui:navigate', { path: '/films/one' });
  bridge.emit('projects:changed', { path: '/films/one' });
  await expect(listening).rejects.toThrow('aborted');
  expect(heard).toEqual([
    ['account:event', { state: 'signed-in', email: null, name: null }],
    ['projects:changed', { path: '/films/one' }],
  ]);
});

test('an open tab goes on working when the app starts anew; a link is good once, and not for long', () => {
  let time = 0;
  let kept: KeptSession[] = [];
  const now = () => time;
  const first = createTabSessions({ now, keep: (sessions) => (kept = sessions) });
  // Both codes are minted at time 0: one is used at once, the other is left to grow too old.
  const [code, late] = [first.mintLinkCode(), first.mintLinkCode()];
  const cookie = first.openLink(code, 80)!.split(';')[0]!;
  const request = (headers: Record<string, string>) => new Request('http://127.0.0.1/', { headers });
  const authorization = `Bearer ${first.takeKey(code, request({ cookie }), 80)}`;
  expect(first.takeKey(code, request({ cookie }), 80)).toBeUndefined();
  // Exactly two minutes is already too late for the unused code.
  time += 2 * 60_000;
  expect(first.openLink(late, 80)).toBeUndefined();

  // The trip through JSON stands in for writing the sessions out and reading them back at the next
  // start.
  const second = createTabSessions({ now, before: parseKeptSessions(JSON.parse(JSON.stringify(kept))) });
  expect(second.callerOf(request({ authorization }))).toBeDefined();
  // The cookie was made for port 80, so it opens one session there and none on port 81.
  expect([second.mayRead(request({ cookie }), 80).length, second.mayRead(request({ cookie }), 81).length]).toEqual([
    1, 0,
  ]);
  // A full week passes after the last use above, and the key no longer counts.
  time += 7 * 24 * 3600_000;
  expect(second.callerOf(request({ authorization }))).toBeUndefined();
});
