import { createRecordingShell } from '@vantora/shell/recordingShell.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { installShell } from '../shell/installShell.ts';
import { installSteps } from '../start/installSteps.ts';
import { type App, startApp } from '../start/startApp.ts';

let root = '';
let app: App;
let shell: ReturnType<typeof createRecordingShell>;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'main-projects-'));
  const env = { ...process.env, VANTORA_DESKTOP_DATA: join(root, 'data'), VANTORA_PROJECTS_ROOT: join(root, 'films') };
  Object.assign(process.env, env);
  await mkdir(join(root, 'pages'));
  await mkdir(join(root, 'films/Old'), { recursive: true });
  for (const file of ['index.html', 'meta.json']) await writeFile(join(root, 'films/Old', file), '{}');
  await writeFile(join(root, 'pages/index.html'), '<!doctype html><title>Vantora</title>');
  app = await startApp({
    paths: {
      data: join(root, 'data'),
      pages: join(root, 'pages'),
      resources: join(import.meta.dirname, '../../resources'),
    },
    env,
    createShell: (options) => (shell = createRecordingShell(options)),
    firstSteps: [{ name: 'shell', install: installShell }],
    steps: async () => installSteps,
    launch: { args: [], folder: root },
    say: () => {},
    exit: () => {},
  });
});

afterAll(async () => {
  await app.host.quit.now();
  await rm(root, { recursive: true, force: true });
});

/** Runs in the app's page, as its own code would. */
const page = <Answer>(script: string) => app.host.mainWindow.current!.run<Answer>(script);
const call = <Answer>(method: string, ...args: unknown[]) =>
  page<Answer>(`desktop.${method}(...${JSON.stringify(args)}).catch((failure) => failure.message)`);
const names = async () => (await call<RecentProject[]>('projects.list')).map(({ name }) => name);

test('only the person throws projects away, and only those of the list', async () => {
  const own = join(root, 'own');
  await mkdir(own);
  expect(await names()).toEqual(['Old']);
  const old = join(root, 'films/Old');
  expect(await call('projects.trash', [own])).toContain('Only projects of your list');
  expect(await call('projects.trash', [old])).toContain('Nothing was moved');
  expect(await names()).toEqual(['Old']);

  shell.recording.answer = (dialog) => (dialog.ask === 'message' ? dialog.buttons![1] : undefined);
  expect(await call('projects.trash', [old])).toEqual({ trashed: [old], failed: [] });
  expect(await names()).toEqual([]);
  expect(await readdir(join(root, 'films'))).toEqual([]);
});

test('only picked files enter a project; a removed one comes back with undo', async () => {
  const secret = join(root, 'secret.png');
  await writeFile(secret, 'x');
  expect(await call('projects.create', 'Film', { media: [secret] })).toContain('once more');
  shell.recording.answer = () => [secret];
  await call('projects.chooseFiles', {});
  const { path } = await call<RecentProject>('projects.create', 'Film', { media: [secret] });
  expect(await readdir(join(path, 'assets'))).toEqual(['secret.png']);
  expect(await call('media.open', path, 'assets/secret.png')).toContain('Only finished renders');
  expect(await call('media.remove', path, '../../secret.png')).toContain('inside the project');

  expect(await call('media.remove', path, 'assets/secret.png')).toBe(true);
  expect(await call('agent.stepHistory', path, 'undo')).toMatchObject({ ok: true });
  expect(await readdir(join(path, 'assets'))).toEqual(['secret.png']);
});

test('an open project whose folder is moved goes on where it lies; out of reach it is told once, and comes back', async () => {
  const { path } = await call<RecentProject>('projects.create', 'Boat');
  await page(`(() => {
    window.heard = [];
    desktop.watcher.onChange(({ gone, files }) => heard.push(gone ? 'gone' : files.join()));
    desktop.projects.onRenamed(({ project }) => heard.push(project.name));
  })()`);
  const heard = () => page<string[]>('window.heard');
  await call('projects.open', path);
  await call('watcher.start', path);
  const ferry = join(root, 'films/Ferry');
  await rename(path, ferry);
  await vi.waitFor(async () => expect(await heard()).toEqual(['Ferry']), 45_000);

  await call('watcher.start', ferry);
  const far = join(root, 'a/b/c/d');
  await mkdir(join(far, '..'), { recursive: true });
  await rename(ferry, far);
  await vi.waitFor(async () => expect(await heard()).toEqual(['Ferry', 'gone']), 45_000);
  await rename(far, ferry);
  await vi.waitFor(async () => expect(await heard()).toEqual(['Ferry', 'gone', '']), 45_000);
  await writeFile(join(ferry, 'notes.txt'), '');
  await vi.waitFor(async () => expect((await heard()).at(-1)).toBe('notes.txt'), 45_000);
});
