/*
 * Drives one started app through its named calls and checks both the answers and what lies on disk
 * afterwards. The tests share that app and its home, so state passes from one to the next: the
 * first expects the seeded project to be the only one listed. A refusal arrives here as an answer
 * whose text is compared, not as a throw. What the person would pick or press is set through
 * `app.recording.answer`, which stays in force until it is set again.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { mkdir, readdir, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type AppInHome, startInHome } from './app.testkit.ts';

let app: AppInHome;

beforeAll(async () => {
  app = await startInHome({ 'Videos/Vantora/Old/index.html': '{}', 'Videos/Vantora/Old/meta.json': '{}' });
});
afterAll(() => app.close());

const names = async () => (await app.call<RecentProject[]>('projects.list')).map(({ name }) => name);

test('only the person throws projects away, and only those of the list', async () => {
  const own = app.at('own');
  // This folder exists but is not in the list, so the refusal below cannot come from a missing
  // folder.
  await mkdir(own);
  expect(await names()).toEqual(['Old']);
  const old = app.at('Videos/Vantora/Old');
  expect(await app.call('projects.trash', [own])).toContain('Only projects of your list');
  // No button has been set yet, so the question goes unconfirmed: nothing is trashed, and that is
  // not counted as a failure.
  expect(await app.call('projects.trash', [old])).toEqual({ trashed: [], failed: [] });
  expect(await names()).toEqual(['Old']);

  // The question puts Cancel first, so index 1 is the button that agrees.
  app.recording.answer = (dialog) => (dialog.ask === 'message' ? dialog.buttons![1] : undefined);
  expect(await app.call('projects.trash', [old])).toEqual({ trashed: [old], failed: [] });
  expect(await names()).toEqual([]);
  expect(await readdir(app.at('Videos/Vantora'))).toEqual([]);
});

test('only picked files enter a project; a removed one comes back with undo', async () => {
  const secret = app.at('secret.png');
  await writeFile(secret, 'x');
  // The file exists, yet it is refused because no dialog has handed it over. The same call passes
  // once `projects.chooseFiles` has returned it.
  expect(await app.call('projects.create', 'Film', { media: [secret] })).toContain('once more');
  app.recording.answer = () => [secret];
  await app.call('projects.chooseFiles', {});
  const { path } = await app.call<RecentProject>('projects.create', 'Film', { media: [secret] });
  expect(await readdir(join(path, 'assets'))).toEqual(['secret.png']);
  expect(await app.call('media.open', path, 'assets/secret.png')).toContain('Only finished renders');
  expect(await app.call('media.remove', path, '../../secret.png')).toContain('inside the project');

  expect(await app.call('media.remove', path, 'assets/secret.png')).toBe(true);
  expect(await app.call('agent.stepHistory', path, 'undo')).toMatchObject({ ok: true });
  expect(await readdir(join(path, 'assets'))).toEqual(['secret.png']);
});

// The dot in `Nothing.yet` checks that a folder's name is kept whole and not cut as if it had an
// extension.
test.each([
  { folder: 'Harbour', media: ['boat.png', 'notes.txt'], brought: ['boat.png'] },
  { folder: 'Nothing.yet', media: [], brought: [] },
])('a folder of footage begins a film of its name: $folder', async ({ brought, folder, media }) => {
  const footage = app.at(folder);
  await mkdir(footage);
  for (const name of media) await writeFile(join(footage, name), name);
  app.recording.answer = () => [footage];
  await app.call('projects.chooseFiles', { folders: true });
  const { name, path } = await app.call<RecentProject>('projects.createFromMedia', [footage]);
  // A film without footage may have no `assets` folder at all, so a failed read counts as nothing
  // brought in.
  expect([name, await readdir(join(path, 'assets')).catch(() => [])]).toEqual([folder, brought]);
});

test('an open project whose folder is moved goes on where it lies; out of reach it is told once, and comes back', async () => {
  const { path } = await app.call<RecentProject>('projects.create', 'Boat');
  // Collects in the page what it hears, in order: `gone`, the changed files joined by commas, or a
  // project's new name. A change without files becomes an empty string.
  await app.run(`(() => {
    window.heard = [];
    desktop.watcher.onChange(({ gone, files }) => heard.push(gone ? 'gone' : files.join()));
    desktop.projects.onRenamed(({ project }) => heard.push(project.name));
  })()`);
  const heard = () => app.run<string[]>('window.heard');
  await app.call('projects.open', path);
  await app.call('watcher.start', path);
  const ferry = app.at('Videos/Vantora/Ferry');
  await rename(path, ferry);
  await expect.poll(heard).toEqual(['Ferry']);

  // Watches are kept by path, so the page has to follow the project again under its new one.
  await app.call('watcher.start', ferry);
  const far = app.at('a/b/c/d');
  // Makes only `a/b/c`; the rename itself puts the project there as `d`.
  await mkdir(join(far, '..'), { recursive: true });
  await rename(ferry, far);
  await expect.poll(heard).toEqual(['Ferry', 'gone']);
  await rename(far, ferry);
  // The empty string is the change without files that is sent when the folder is back.
  await expect.poll(heard).toEqual(['Ferry', 'gone', '']);
  await writeFile(join(ferry, 'notes.txt'), '');
  await expect.poll(async () => (await heard()).at(-1)).toBe('notes.txt');
});

test('a project that hung is asked about, also after its folder took its new name', async () => {
  const { path } = await app.call<RecentProject>('projects.create', 'Stuck');
  // The identity is read before the rename. Afterwards the stored path is outdated, and only the
  // identity can still match the folder.
  const stuck = { path, name: 'Stuck', identity: await folderIdentity(path) };
  await writeFile(app.at('.data/stuck-project.json'), JSON.stringify(stuck));
  await app.call('projects.rename', path, 'Free');
  const now = app.at('Videos/Vantora/Free');
  await expect
    .poll(async () => (await app.call<RecentProject[]>('projects.list')).map((one) => one.path))
    .toContain(now);
  // Index 0 is `Open without preview`, which `projects.open` answers with `previewPaused`.
  app.recording.answer = (dialog) => (dialog.ask === 'message' ? dialog.buttons![0] : undefined);
  expect(await app.call('projects.open', now)).toMatchObject({ previewPaused: true });
});
