/*
 * Drives a recording shell with real browser pages against a local server that plays both the app
 * and the films' hosts. Setup opens one window, and most tests run scripts in it, then compare
 * what the page answers with what the log and the recording hold. The window, its page, the log
 * and the recording are shared, so leftovers of one test are seen by the next and the order of the
 * tests matters. Results that arrive in their own time are polled for instead of read once.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { type IncomingMessage, createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';

import { drawMenu } from './menus/drawMenu.ts';
import { createRecordingShell } from './recordingShell.ts';
import type { AppWindow } from './types.ts';

/** A film's frame: tries what it must not reach, and tells the page. */
const frame = `<script>
  const tell = (what) => parent.postMessage(what, '*');
  tell('desktop: ' + typeof desktop);
  fetch('http://studio.localhost/secret').then((answer) => tell('page: ' + answer.status), () => tell('page: refused'));
  const socket = new WebSocket('ws://studio.localhost/desktop-bridge/window?window=WINDOW');
  socket.onopen = () => tell('socket: open');
  socket.onerror = () => tell('socket: refused');
</script>`;
/** One that wants the keys. */
const thief = `<input id="field"><script>
  setTimeout(() => parent.postMessage('keys: ' + (document.hasFocus() ? 'taken' : 'none'), '*'), 500);
  setInterval(() => { focus(); field.focus(); }, 20);
</script>`;
/**
 * `first` is set by the page's own first script, so it shows whether the bridge was there by then.
 * `heard` collects what frames post to the page. Both are globals, so that `window.run` can read
 * them.
 */
const page = `<title>Test</title><input type="file">
  <script>first = typeof desktop.projects.list; heard = []; onmessage = ({ data }) => heard.push(data);</script>`;

const folder = await mkdtemp(join(tmpdir(), 'vantora-shell-test-'));
const logged: string[] = [];
const shell = createRecordingShell({ appName: 'Test', dataFolder: folder, log: (line) => logged.push(line) });
/**
 * Hosts below `.page.localhost` are answered without asking the bridge, as films are; requests for
 * other hosts get 200 only when `admits` agrees. The window's id goes into the frame's script, so
 * its attempt at a socket names a window that exists.
 */
const server = createServer((asked, answer) => {
  const isFrame = asked.headers.host?.endsWith('.page.localhost');
  answer.writeHead(isFrame || shell.bridge.admits(asked) ? 200 : 403, { 'content-type': 'text/html' });
  answer.end(isFrame ? (asked.url === '/thief' ? thief : frame.replace('WINDOW', window?.id ?? '')) : page);
});
let window: AppWindow;
let port: number;

// The server must listen and be attached before the shell starts, and the window's page can load
// only after that. Where no browser can be started, the expectation on `start` fails here, before
// any test runs.
beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  port = (server.address() as AddressInfo).port;
  // `projects:list` gives its arguments back, so a value that the page receives has crossed the
  // bridge in both directions.
  shell.bridge.serve({
    'projects:list': (_event, ...args: unknown[]) => args,
    'projects:create': () => {
      throw new Refusal('The folder is full.');
    },
  });
  shell.bridge.attach(server);
  expect(await shell.start()).toEqual({ windows: true });
  // The guard has no `navigate`, so the rule for windows without one applies to navigation; new
  // windows end up in `recording.outside`.
  window = await shell.windows.open({
    path: '/?film=1',
    guard: { newWindow: (url) => void shell.desktop.openOutside(url) },
  });
  await window.loaded();
});
// The browsers go first, since their profiles lie in the folder that is removed last.
afterAll(async () => {
  await shell.quit();
  server.close();
  await rm(folder, { recursive: true, force: true });
});

test('the bridge is there for the first script, keeps values, and tells a refusal in its words', async () => {
  expect(await window.run('[first, location.href]')).toEqual(['function', 'http://studio.localhost/?film=1']);
  // Undefined, a map, a bigint key and bytes are all values that plain JSON would drop, alter or
  // refuse. The second byte under the key 1n is 2.
  const kept = `desktop.projects.list(undefined, new Map([[1n, new Uint8Array([1, 2])]])).then(([none, map]) => [none === undefined, map.get(1n)[1]])`;
  expect(await window.run(kept)).toEqual([true, 2]);
  // The pattern repeats every 251 bytes, so lost or swapped pieces would show in most cases: the
  // last byte, at 200,002, has to be 206. The empty array and the word behind it check that values
  // after a long one keep their place.
  const long = `desktop.projects.list(Uint8Array.from({ length: 200_003 }, (_, at) => at % 251), new Uint8Array(0), 'after')
    .then(([bytes, none, word]) => [bytes.length, bytes.every((byte, at) => byte === at % 251), none.length, word])`;
  expect(await window.run(long)).toEqual([200_003, true, 0, 'after']);
  const refused = `desktop.projects.create().catch((failure) => [failure.name, failure.message])`;
  expect(await window.run(refused)).toEqual(['Refusal', 'The folder is full.']);
  // A `then` that is a function would make `await desktop` treat the bridge as a promise and call
  // it.
  expect(await window.run('[typeof desktop.projects.noSuch, typeof desktop.then]')).toEqual(['undefined', 'undefined']);
});

test('events reach the page until it stops listening', async () => {
  // Ends in `undefined` because the value of the last expression is the answer, and `stop` is a
  // function.
  await window.run('seen = []; stop = desktop.projects.onChanged((change) => seen.push(change.path)); undefined');
  shell.bridge.emit('projects:changed', { path: '/a' });
  // A call used as a fence: its answer is expected behind the event, so the event has arrived once
  // this resolves.
  await window.run('desktop.projects.list()');
  await window.run('stop()');
  shell.bridge.emit('projects:changed', { path: '/b' });
  // The same fence again; without it `/b` could be missing merely because it was still on its way.
  await window.run('desktop.projects.list()');
  expect(await window.run('seen')).toEqual(['/a']);
});

test('a frame of a film gets no bridge, no page and no socket; neither does another program', async () => {
  await window.run(
    `{ const frame = document.createElement('iframe'); frame.src = 'http://film.page.localhost/'; document.body.append(frame); }`,
  );
  // Sorted, because the three attempts end in no fixed order.
  await expect
    .poll(() => window.run<string[]>('heard.toSorted()'))
    .toEqual(['desktop: undefined', 'page: refused', 'socket: refused']);

  // The Host name is the right one, but the request comes from Node and brings nothing else that
  // `admits` could go by.
  const answer = await new Promise<IncomingMessage>((done) =>
    request({ port, headers: { host: 'studio.localhost' } }, done).end(),
  );
  expect(answer.statusCode).toBe(403);
  // Host, origin and window id are all correct here, which shows that knowing them is not enough
  // for a socket.
  const socket = new WebSocket(`ws://127.0.0.1:${port}/desktop-bridge/window?window=${window.id}`, {
    headers: { host: 'studio.localhost', origin: 'http://studio.localhost' },
  });
  await expect(new Promise((done, fail) => socket.on('open', done).on('error', fail))).rejects.toThrow('403');
  expect(logged).toContain('[ipc] refused a socket from http://film.page.localhost');
});

test('the errors that the page writes reach the log, those of a frame in it do not', async () => {
  // A frame without an address shares the page's origin, so the page can run a script in it; its
  // console is still the frame's own.
  await window.run(`{
    document.body.appendChild(document.createElement('iframe')).contentWindow.eval('console.error("of a film")');
    console.error('[timeline]', new RangeError('No such clip'));
  }`);
  // Matches both texts, so a line from the frame would turn up as a second entry and break the
  // comparison.
  const errors = () => logged.filter((line) => /^\[page].*(of a film|timeline)/.test(line));
  await expect.poll(errors).toEqual([expect.stringContaining('[page] [timeline] RangeError: No such clip')]);
});

test('a menu goes by the keys, and gives the focus and the selection back for what it does', async () => {
  const item = (index: number, items?: object[]) => ({ label: '', key: '', enabled: true, index, items });
  // Two entries with submenus: index 0 holds 1, and index 2 holds 3, 4 and 5, of which 4 is
  // disabled.
  const items = [item(0, [item(1)]), item(2, [item(3), { ...item(4), enabled: false }, item(5)])];
  // `drawMenu` reaches the page as source text, so a `__name` in it must be found there; the
  // parameter supplies one that returns its value unchanged. The patched `attachShadow` keeps the
  // newest root, because `document.activeElement` shows only the host of a shadow tree and not the
  // entry within it.
  const after = await window.run(`(async (__name) => {
    const words = Object.assign(document.createElement('p'), { contentEditable: true, textContent: 'first boat' });
    document.body.appendChild(words).focus();
    getSelection().setBaseAndExtent(words.firstChild, 6, words.firstChild, 10);
    let root;
    const attach = Element.prototype.attachShadow;
    Element.prototype.attachShadow = function (options) { return (root = attach.call(this, options)); };
    const open = () => (${drawMenu.toString()})(window, ${JSON.stringify(items)}, { x: 0, y: 0 });
    const menus = [open(), open()];
    for (const key of ['ArrowDown', 'ArrowDown', 'Enter', 'ArrowDown', 'Enter'])
      root.activeElement.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    return [await Promise.all(menus), document.activeElement === words, String(getSelection())];
  })((value) => value)`);
  // The second menu ends the first with -1. In the second the keys go down to index 2, open it at
  // 3, step over the disabled 4 and pick 5. Characters 6 to 10 of "first boat" are "boat",
  // selected as before.
  expect(after).toEqual([[-1, 5], true, 'boat']);
});

test('a sealed frame gets no focus without a press, however often it asks', async () => {
  // Empties the list in place, since messages of earlier frames are still in it. The page's field
  // is focused first, so that there is a focus to lose.
  await window.run(`{
    heard.length = 0;
    const field = document.querySelector('input');
    field.focus();
    const frame = Object.assign(document.createElement('iframe'), { src: 'http://film.page.localhost/thief' });
    frame.setAttribute('sandbox', 'allow-scripts');
    document.body.append(frame);
  }`);
  // The frame asks every 20 ms and reports once after 500 ms, so it has tried many times by then.
  await expect.poll(() => window.run('heard')).toEqual(['keys: none']);
  expect(await window.run(`document.activeElement.localName`)).toBe('input');
  await window.run(`document.querySelector('iframe').remove()`);
});

test('the page stays where it is; what would open a window leaves through the guard', async () => {
  // This must lead nowhere; the check of `location.search` at the end would fail had the page
  // left.
  await window.run(`location.href = 'http://film.page.localhost/away'`);
  const left = () => shell.recording.outside.map(({ target }) => target);
  await window.run(`window.open('https://example.org/one')`);
  // The two are told on different lines, so one could pass the other.
  await expect.poll(left).toEqual(['https://example.org/one']);
  await window.run(
    `{ const link = document.createElement('a'); link.href = 'https://example.org/two'; link.target = '_blank'; document.body.append(link); link.click(); }`,
  );
  // The whole list is compared, so an address told twice or out of order would fail too.
  await expect.poll(left).toEqual(['https://example.org/one', 'https://example.org/two']);
  expect(await window.run('location.search')).toBe('?film=1');
  expect(shell.windows.all()).toHaveLength(1);
});

test('a closing window asks once, and a page that loads anew does not ask', async () => {
  // The first question is answered with no, the second with yes; `asked` counts them and picks the
  // answer.
  const answers = [false, true];
  let asked = 0;
  const other = await shell.windows.open({ path: '/other' });
  other.askBeforeClose(async () => {
    // Keeps the first question open long enough for the second `close` to arrive while it is
    // pending.
    await wait(20);
    return answers[asked++]!;
  });
  await other.loaded();
  await other.reload();
  await other.loaded();
  // Browsers hold back a page's question before leaving until somebody has used the page. Counting
  // as pressed lifts that, so the next reload really could ask.
  await other.run('0', { pressed: true });
  // Listening starts before the reload is set off, so the event cannot be missed.
  const loadedAgain = new Promise((done) => other.on('loaded', done));
  // The timer lets `run` answer before its page goes away.
  await other.run('void setTimeout(() => location.reload())');
  await loadedAgain;
  expect(asked).toBe(0);
  // Both calls share one question and its answer, which is why `asked` is 1 afterwards and not 2.
  expect(await Promise.all([other.close({ ask: true }), other.close({ ask: true })])).toEqual([false, false]);
  expect([asked, other.closed]).toEqual([1, false]);
  await other.close({ ask: true });
  await expect.poll(() => other.closed).toBe(true);
});

test('a guest page knows nobody, bears its mark once, and stays on its site', async () => {
  // One entry for each request that the site gets, in order; the second round is appended to the
  // first.
  const asked: [path: string, mark: string | undefined, cookie: string | undefined][] = [];
  const left: string[] = [];
  const site = createServer(({ headers, url }, answer) => {
    asked.push([url!, headers['x-seen-by'] as string | undefined, headers.cookie]);
    answer.setHeader('content-type', 'text/html');
    answer.end(`<script>
      document.cookie = 'guest=1';
      fetch('/marked/one', { headers: { 'X-SEEN-BY': 'me' } }).then(() => (location.href = 'http://elsewhere.localhost/'));
    </script>`);
  });
  await new Promise<void>((done) => site.listen(0, '127.0.0.1', done));
  // Runs when the test fails as well, so the site does not stay open behind it.
  onTestFinished(() => void site.close());
  // The mark belongs only to paths below `/marked/`. The page sends the same header itself, in
  // other letters and with the value "me"; the site has to see "owner" instead.
  const options = {
    address: `http://127.0.0.1:${(site.address() as AddressInfo).port}/page`,
    ...{ width: 600, height: 400 },
    mark: { under: '/marked/', header: 'X-Seen-By', value: 'owner' },
    onLeave: (to: string) => void left.push(to),
  };
  // The second round shows that nothing is kept. `left` grows to one entry and then to two, since
  // each visit tries once to go to another site.
  for (const times of [1, 2]) {
    await shell.windows.openGuest(options);
    await expect.poll(() => left, { timeout: 20_000 }).toEqual(Array(times).fill('http://elsewhere.localhost/'));
  }
  // The cookie is set by the first page's script, so `/page` comes without it and the fetch brings
  // it. The same pair in the second round proves that the cookie went with its window.
  const seen = [
    ['/page', undefined, undefined],
    ['/marked/one', 'owner', 'guest=1'],
  ];
  // Browsers ask for the icon on their own, at no fixed moment.
  expect(asked.filter(([path]) => path !== '/favicon.ico')).toEqual([...seen, ...seen]);
});

test('hidden pages have their own cookies, no bridge, and a new browser as soon as theirs has died', async () => {
  // Direct children of this process only, by the system's process table.
  const children = async () =>
    (await listProcesses()).flatMap(({ pid, parent }) => (parent === process.pid ? [pid] : []));
  // Taken before the first hidden page, so the window browser is among them and is spared by the
  // kill below.
  const others = await children();
  const session = await shell.hidden.session();
  const options = { url: 'http://film.page.localhost/', width: 80, height: 60 };
  // One page lives in a session of its own, the other in the common one; the cookie set in the
  // first must not show in the second.
  const [apart, common] = await Promise.all([session.open(options), shell.hidden.open(options)]);
  await apart.run(`document.cookie = 'seen=1'`);
  expect([await apart.run('document.cookie'), await common.run('document.cookie')]).toEqual(['seen=1', '']);
  expect(await common.run('typeof desktop')).toBe('undefined');
  // The signal has ended before the call, and the refusal carries the signal's own reason.
  await expect(shell.hidden.open({ ...options, signal: AbortSignal.abort(new Error('called off')) })).rejects.toThrow(
    'called off',
  );

  for (const pid of await children()) if (!others.includes(pid)) process.kill(pid, 'SIGKILL');
  await shell.hidden.open(options).catch(() => undefined); // it may not be known yet
  // This open, unlike the one before, has to succeed; the sum shows that the new browser runs
  // scripts.
  expect(await (await shell.hidden.open(options)).run('1 + 1')).toBe(2);
});
