/*
 * Runs the whole app with a recording shell and real pages, and looks at it from inside the window
 * by running scripts there. `beforeAll` starts one app with three small concerns: one that works,
 * one whose code fails to load, and one that is read at first use. The first four tests share that
 * app and the arrays that its handlers fill, so their order matters: the first counts calls from
 * zero, and the fourth quits the app. The last test starts an app of its own, with its own data
 * folder.
 */
import { createRecordingShell } from '@vantora/shell/recordingShell.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createProjectPages } from '../server/projectPages.ts';
import { installShell } from '../surfaces/installShell.ts';
import { startApp, type App } from './startApp.ts';

let root: string;
let app: App;
let shell: ReturnType<typeof createRecordingShell>;
/**
 * The hold named `export` reads this at each quit, so a test can switch the question on while the
 * app runs.
 */
let busy = false;
const exits: number[] = [];
const atTheEnd: string[] = [];
const callers: CallEvent['sender'][] = [];
const read: string[] = [];

/** Runs in a project's own frame, and tells the page around it what it could get of the app. */
const intruder = `<!doctype html><script>
(async () => {
  const app = 'http://studio.localhost';
  const got = (asked) => asked.then(() => 'got', () => 'nothing');
  const loaded = (tag) => new Promise((done, fail) => Object.assign(new Image(), { onload: done, onerror: fail, src: tag }));
  const socket = () => new Promise((done, fail) => {
    const line = new WebSocket(app.replace('http', 'ws') + '/desktop-bridge/window?window=1');
    Object.assign(line, { onopen: done, onerror: fail });
  });
  parent.postMessage([typeof desktop, await got(fetch(app + '/')), await got(loaded(app + '/picture.svg')), await got(socket())], '*');
})();
</script>`;

/**
 * `keepalive` lets the request outlive the page that sends it. The script runs in the head, where
 * there is no body yet, so the frame is added at `DOMContentLoaded`; by then the listener for its
 * message is in place.
 */
const appScript = `
addEventListener('pagehide', () => fetch('/api/last-change', { method: 'POST', keepalive: true }));
addEventListener('message', ({ data }) => (window.intruderGot = data));
const frame = Object.assign(document.createElement('iframe'), { src: 'http://film-1.page.localhost/index.html' });
addEventListener('DOMContentLoaded', () => document.body.append(frame));
`;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'vantora-start-'));
  const [data, pages, film] = [join(root, 'data'), join(root, 'pages'), join(root, 'film')];
  for (const folder of [data, pages, film]) await mkdir(folder);
  await writeFile(join(pages, 'index.html'), '<!doctype html><title>App</title><script src="/app.js"></script>');
  await writeFile(join(pages, 'app.js'), appScript);
  await writeFile(join(pages, 'picture.svg'), '<svg xmlns="http://www.w3.org/2000/svg"/>');
  await writeFile(join(film, 'index.html'), intruder);
  app = await startApp({
    paths: { data, pages, resources: root },
    env: {},
    createShell: (options) => (shell = createRecordingShell(options)),
    launch: { args: [], folder: root },
    say: () => undefined,
    exit: (code) => exits.push(code),
    firstSteps: [{ name: 'shell', install: installShell }],
    steps: async () => [
      {
        name: 'films',
        install({ handlers, server, files, quit }) {
          const folderOf = (host: string) => (host === 'film-1' ? film : undefined);
          server.addPageHost(createProjectPages({ files, folderOf, scripts: () => '' }));
          // On a busy computer the browser may need longer to hand the change on than the server waits for one.
          let arrive = () => {};
          const arrived = new Promise<void>((settle) => (arrive = settle));
          // Holds the quit until the page's last request has reached the server, however slow the
          // browser is.
          quit.step('windows', 'a slow browser', () => arrived);
          server.slot('projectApi', (routes) =>
            routes.post('/api/last-change', async (context) => {
              // This releases the quit before the 300 ms pass, so the request is still unanswered
              // when the quit goes on. That `last change written` still comes before `histories
              // closed` then depends on the server finishing its open requests.
              arrive();
              await setTimeout(300);
              atTheEnd.push('last change written');
              return context.text('');
            }),
          );
          quit.step('records', 'histories', () => atTheEnd.push('histories closed'));
          const question = 'An export is running. Quit and stop it?';
          quit.hold({ name: 'export', holds: () => busy, question, keep: 'Keep exporting' });
          // `push` answers the new length, so the first call of `projects:list` gives 1. The two
          // others fail in different ways: one with words for a person, one with a plain error.
          handlers.add({
            'projects:list': ({ sender }: CallEvent) => callers.push(sender),
            'projects:open': () => Promise.reject(new Refusal('This film is gone.')),
            'projects:rename': () => Promise.reject(new Error('EACCES /home/me/film')),
          });
        },
      },
      {
        name: 'broken',
        // The start has to get over this failure; the tests below run beside it.
        load: () => Promise.reject(new Error('its code is damaged')),
      },
      {
        name: 'fonts',
        firstUse: { calls: ['fonts:'], paths: /^\/api\/fonts/ },
        async load() {
          read.push('fonts');
          return ({ handlers, server }) => {
            handlers.add({ 'fonts:zentrik': () => ['Serif'] });
            server.slot('projectApi', (routes) => routes.get('/api/fonts/all', (context) => context.text('Sans')));
          };
        },
      },
    ],
  });
  // The tests use `mainWindow.current` without a check, so none may begin before the window is
  // open.
  await app.host.mainWindow.opened;
});
afterAll(() => rm(root, { recursive: true, force: true }));

const page = <Answer>(script: string) => app.host.mainWindow.current!.run<Answer>(script);
/**
 * A call that succeeds gives an empty string, so a missing failure shows up as a mismatch.
 */
const failureOf = (call: string) =>
  page<string>(`${call}.then(() => '', ({ name, message }) => name + ': ' + message)`);

test('the window’s page calls the main process, and reads words that are meant for a person', async () => {
  expect(await page('desktop.projects.list()')).toBe(1);
  expect(callers).toEqual([{ kind: 'window', windowId: app.host.mainWindow.current!.id }]);
  expect(await failureOf('desktop.projects.open("/a")')).toBe('Refusal: This film is gone.');
  expect(await failureOf('desktop.projects.rename("/a", "b")')).toBe('Error: EACCES /home/me/film');
  // No step adds a handler for this call, and the page gets a refusal instead of waiting for an
  // answer.
  expect(await failureOf('desktop.projects.duplicate("/a")')).toBe('Refusal: This version of Vantora cannot do that.');
  expect(await readFile(join(root, 'data/logs/app.log'), 'utf8')).toContain(
    '[projects:rename] Error: EACCES /home/me/film',
  );
});

test('code of a concern is read with its first use, once, also where another one is damaged', async () => {
  // Only the type is checked, since the number grows with each earlier call. The call matches
  // neither `fonts:` nor the path of the fonts, so their code stays unread.
  expect(await page('desktop.projects.list()')).toBeTypeOf('number');
  expect(read).toEqual([]);
  // A bridge call and a request come at the same time, and either one alone would load the code.
  // Both must wait for the same single load, which `read` shows with one entry.
  const uses = `Promise.all([desktop.fonts.zentrik(), fetch('/api/fonts/all').then((answer) => answer.text())])`;
  expect(await page(uses)).toEqual([['Serif'], 'Sans']);
  expect(read).toEqual(['fonts']);
  expect(await failureOf('desktop.fonts.preview("Sans")')).toBe('Refusal: This version of Vantora cannot do that.');
});

test('a project’s frame gets nothing of the app', async () => {
  // The frame loads and tries by itself, so its message may come late; until then `intruderGot` is
  // undefined and the check is repeated. The four entries are the bridge object, the app's page, a
  // picture and a socket.
  await vi.waitFor(
    async () => expect(await page('window.intruderGot')).toEqual(['undefined', 'nothing', 'nothing', 'nothing']),
    30_000,
  );
});

test('the app asks before it ends, and stays when the person wants it', async () => {
  const window = app.host.mainWindow.current!;
  busy = true;
  // The recording shell has no answer set yet, and that must count as staying: the window is open
  // and `exit` was not called.
  expect(await window.close({ ask: true })).toBe(false);
  expect(shell.recording.dialogs).toMatchObject([{ message: 'An export is running. Quit and stop it?' }]);
  expect([window.closed, exits]).toEqual([false, []]);

  shell.recording.answer = () => 'Quit';
  expect(await window.close({ ask: true })).toBe(true);
  // `close` answers before the app has ended, so the exit is waited for. Code 0 means that the
  // start had not failed.
  await vi.waitFor(() => expect(exits).toEqual([0]), 30_000);
  expect(atTheEnd).toEqual(['last change written', 'histories closed']);
  await expect(fetch(app.host.server.baseUrl)).rejects.toThrow();
});

test('a browser that ends before its first window is started once more', async () => {
  const data = await mkdtemp(join(tmpdir(), 'vantora-again-'));
  let starts = 0;
  const again = await startApp({
    paths: { data, pages: join(root, 'pages'), resources: root },
    env: {},
    createShell(options) {
      const made = createRecordingShell(options);
      return {
        ...made,
        // The browser is killed after the real start has answered and before that answer is passed
        // on, so the app believes in windows and fails at showing the first. Only start 1 does
        // this; start 2 is left alone, which gives the 2 expected below.
        async start(begun) {
          const answer = await made.start(begun);
          const [browser] = (await made.windows.processes()).filter(({ type }) => type === 'browser');
          if ((starts += 1) === 1) process.kill(browser!.pid, 'SIGKILL');
          return answer;
        },
      };
    },
    launch: { args: [], folder: data },
    say: () => undefined,
    exit: () => undefined,
    firstSteps: [{ name: 'shell', install: installShell }],
    steps: async () => [],
  });
  await again.host.mainWindow.opened;
  expect([starts, await again.host.mainWindow.current!.run('document.title')]).toEqual([2, 'App']);
  await again.endFromOutside();
  // Processes that are just ending may still hold or write files here, so the removal is tried
  // again up to ten times.
  await rm(data, { recursive: true, force: true, maxRetries: 10 });
});
