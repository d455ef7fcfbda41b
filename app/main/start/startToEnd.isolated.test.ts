/*
 * Starts the whole app on a recording shell, with a small page and an agent found through PATH,
 * and follows one film through it. Everything is laid out in one temporary folder before the first
 * start. The test then drives the page through scripts run in its window, and reads dialogs,
 * notices and the tray off the recording. The steps build on each other: the second start must
 * find the data that the first has left behind.
 */
import { createRecordingShell } from '@vantora/shell/recordingShell.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { cp, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { installShell } from '../surfaces/installShell.ts';
import { installSteps } from './installSteps.ts';
import { type App, startApp } from './startApp.ts';

const repository = join(import.meta.dirname, '../../..');
/**
 * Collects the codes given to exit while the test's process goes on, so [0] later shows one quit
 * with code 0.
 */
const exits: number[] = [];
let root = '';
let app: App;
let shell: ReturnType<typeof createRecordingShell>;

/** Goes where it is sent, as the app's own page does. */
const pageScript = `
desktop.ui.onNavigate(async (address) => {
  history.replaceState(null, '', address);
  const path = await desktop.projects.pathOfId(new URLSearchParams(location.search).get('project'));
  await desktop.watcher.start(path);
  window.shown = path;
});
window.goHome = async () => {
  history.replaceState(null, '', '/');
  window.shown = undefined;
  await desktop.watcher.stop();
};`;

async function start() {
  app = await startApp({
    paths: { data: join(root, 'data'), pages: join(root, 'pages'), resources: join(repository, 'app/resources') },
    env: process.env,
    // Each start makes a new recording, so after the second start shell no longer holds the
    // notices and dialogs of the first.
    createShell: (options) => (shell = createRecordingShell(options)),
    firstSteps: [{ name: 'shell', install: installShell }],
    steps: async () => installSteps,
    launch: { args: [], folder: root },
    say: () => {},
    exit: (code) => exits.push(code),
  });
  // Scripts can run only in a window that is there, so start returns after it has opened.
  await app.host.mainWindow.opened;
}
/**
 * App and window are looked up on each call, so the same helper reaches the window of the second
 * start.
 */
const page = <Answer>(script: string) => app.host.mainWindow.current!.run<Answer>(script);
/** The first request looks for the agents of this computer, which takes its time. */
const ask = (project: string, words: string) =>
  page(`void desktop.agent.run(...${JSON.stringify([project, words, 'claude', null, {}])})`);
const jobs = (project: string) => page<AgentJob[]>(`desktop.agent.jobs(${JSON.stringify(project)})`);

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'start-to-end-'));
  // Set before start, which hands process.env on. The repository's bin folder comes first in PATH,
  // so its programs are found before installed ones of the same name.
  Object.assign(process.env, {
    VANTORA_DESKTOP_DATA: join(root, 'data'),
    VANTORA_PROJECTS_ROOT: join(root, 'films'),
    PATH: `${join(repository, 'dev/agent/bin')}${delimiter}${process.env.PATH}`,
  });
  for (const folder of ['pages', 'films']) await mkdir(join(root, folder));
  // A copy outside the projects folder: the runs work on it and leave the repository's film alone.
  await cp(join(repository, 'dev/films/launch'), join(root, 'elsewhere/Launch'), { recursive: true });
  await writeFile(
    join(root, 'pages/index.html'),
    '<!doctype html><title>Vantora</title><script src="/app.js"></script>',
  );
  await writeFile(join(root, 'pages/app.js'), pageScript);
  await start();
});

afterAll(async () => {
  // The app quits first, so that it is not still using the folder when that is removed.
  await app.host.quit.now();
  await rm(root, { recursive: true, force: true });
});

test('a film given to the running app opens there, runs are told of once, and all is there after the next start', async () => {
  const film = join(root, 'elsewhere/Launch');
  // The path is relative and names a file. It is resolved against the given folder, and the page
  // ends up showing the film's folder.
  expect(await app.launched({ args: ['--flag', 'elsewhere/Launch/index.html'], folder: root })).toContain(
    'already open',
  );
  await expect.poll(() => page('window.shown')).toBe(film);
  expect(await app.launched({ args: ['gone'], folder: root })).toContain('already open');
  await expect.poll(() => shell.recording.dialogs).toMatchObject([{ detail: `${join(root, 'gone')} is not there.` }]);

  // Clears window.shown as well, so the wait for the film after the click can only be met by a new
  // navigation.
  await page('goHome()');
  await ask(film, 'red');
  await expect.poll(() => shell.recording.notices).toHaveLength(1);
  expect(shell.recording.notices[0]).toMatchObject({ title: 'Launch' });
  await expect.poll(() => shell.recording.tray?.tooltip).toBe('Vantora: 1 new');
  const entries = shell.recording.tray!.items.map(({ label }) => label);
  expect(entries.slice(0, 3)).toEqual(['No agent is working', 'Recent', 'Launch: Ready · less than a minute ago']);
  shell.recording.notices[0]!.click();
  await expect.poll(() => page('window.shown')).toBe(film);
  await expect.poll(() => shell.recording.tray?.tooltip).toBe('Vantora');

  // An agent that never ends, and ignores being asked to.
  await ask(film, 'stubborn');
  await expect.poll(async () => (await jobs(film))[0]!.status).toBe('running');
  // Marks how many dialogs came before, so that the slice holds just the one for this close.
  const { length } = shell.recording.dialogs;
  expect(await app.host.mainWindow.current!.close({ ask: true })).toBe(false);
  expect(shell.recording.dialogs.slice(length)).toMatchObject([{ message: 'An agent is working. Quit and stop it?' }]);
  // From here on dialogs are answered with Quit, so the menu's quit goes through although the
  // agent still works.
  shell.recording.answer = () => 'Quit';
  shell.recording.pick(shell.menus.application(), 'Quit Vantora');
  await expect.poll(() => exits).toEqual([0]);
  // Still the notice of the first run: the one cut off by quitting adds none.
  expect(shell.recording.notices).toHaveLength(1);

  // A new app on the same data folder: the page comes back at the film's address, and the jobs
  // come newest first, the stopped one marked as cut off.
  await start();
  expect(await page('location.search')).toMatch(/^\?project=\w+$/);
  expect((await jobs(film)).map(({ status, cutOff }) => [status, cutOff])).toEqual([
    ['cancelled', true],
    ['done', undefined],
  ]);
});
