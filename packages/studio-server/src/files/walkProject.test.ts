/*
 * Checks on real temporary folders that a walk keeps what the ignore rules allow, and that
 * unusable rules are refused. Each test gets its rules and files from projectWith, which also has
 * them removed when the test ends.
 */
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readIgnoreRules } from './ignoreRules.ts';
import { walkProject } from './walkProject.ts';

async function projectWith(rules: string, ...files: string[]) {
  const project = await mkdtemp(join(tmpdir(), 'walk-'));
  onTestFinished(() => rm(project, { recursive: true, force: true }));
  await writeWhole(join(project, '.vantoraignore'), rules);
  for (const file of files) await writeWhole(join(project, file), file);
  return project;
}

test('the walk leaves out what the person says, and never goes round in a link', async () => {
  const files = ['index.html', 'raw/a.mov', 'a/raw/b.mov', 'a/b.psd', 'notes/a.txt', 'a/notes/b.txt', '.vantora/x'];
  // A rule with a slash holds from the root only: raw/ drops raw/a.mov but not a/raw/b.mov, while
  // *.psd reaches down to a/b.psd. No rule names .vantora, and it is still left out.
  const project = await projectWith('# mine\r\nraw/\n*.psd\nnotes/*.txt\n', ...files);
  // Leads back to the root, so the walk ends only because it compares real paths with the folders
  // above.
  await symlink(project, join(project, 'a/back'));
  const found = await walkProject(project, { followSymlinks: true });
  expect([...found.keys()].toSorted()).toEqual(['.vantoraignore', 'a/notes/b.txt', 'a/raw/b.mov', 'index.html']);
});

test.each(['index.*', '*', '!a', '../a', '/a', 'a/*/*', 'x'.repeat(65_536)])(
  'bad rules are refused (%#)',
  async (rule) => {
    const project = await projectWith(rule, 'index.html');
    await expect(readIgnoreRules(project)).rejects.toThrow(/^\.vantoraignore /);
    expect((await walkProject(project, { lenientIgnore: true })).has('index.html')).toBe(true);
  },
);
