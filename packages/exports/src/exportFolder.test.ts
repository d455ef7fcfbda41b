/*
 * Takes one chosen folder through its removal on a real disk, then asks for it with and without
 * the project that holds it.
 */
import { mkdir, mkdtemp, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createExportFolder } from './exportFolder.ts';

test('an export folder that is gone is made anew for the project that it lies in, and missing for all others', async () => {
  const root = await mkdtemp(join(tmpdir(), 'vantora-folder-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const [project, out] = [join(root, 'film'), join(root, 'film/out')];
  await mkdir(out, { recursive: true });
  const folder = createExportFolder(join(root, 'folders.json'), { XDG_DOWNLOAD_DIR: join(root, 'Downloads') });
  await folder.choose(out);
  await rm(out, { recursive: true });

  // Asks about the same chosen folder each time; only the project it is asked for differs.
  const isMissing = async (at?: string) => (await folder.list(at)).current.missing ?? false;
  expect([await isMissing(project), await isMissing(), await isMissing(join(root, 'other'))]).toEqual([
    false,
    true,
    true,
  ]);
  // Has to come before the call with the project, which makes the folder again and would leave
  // nothing to refuse.
  await expect(folder.ready()).rejects.toThrow("isn't there anymore");
  expect(await folder.ready(project)).toBe(out);
  expect((await stat(out)).isDirectory()).toBe(true);
});
