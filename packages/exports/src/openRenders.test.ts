/*
 * Tries the two checks before a render is opened, on real files and links in a temporary folder.
 * Each test gets a fresh folder, with a project inside it and a film beside it, and `opened` runs
 * the path check and then the content check.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { refuseProgram, renderFilePath } from './openRenders.ts';

let root: string;
let project: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'renders-'));
  project = join(root, 'film');
  await mkdir(join(project, 'renders'), { recursive: true });
  await writeFile(join(root, 'other.mp4'), 'a film');
  await writeFile(join(project, 'renders/own.mp4'), 'a film');
  // Named as a video, but `#!` begins a script, so only the look at its first bytes can refuse it.
  await writeFile(join(project, 'renders/tool.mp4'), '#!/bin/sh');
});
afterEach(() => rm(root, { recursive: true }));

async function opened(path: string) {
  const file = await renderFilePath(project, path);
  await refuseProgram(file);
  return file;
}

test('only a video of the project’s own is opened, and each refusal says why', async () => {
  await symlink(join(root, 'other.mp4'), join(project, 'renders/outside.mp4'));
  // A relative target counts from the link's own folder, so this one stays within `renders`. It is
  // refused all the same.
  await symlink('own.mp4', join(project, 'renders/inside.mp4'));
  // Only the ending is compared, since the answer is a real path and the temporary folder may
  // itself lie behind a link.
  expect(await opened('renders/own.mp4')).toMatch(/own\.mp4$/);
  await expect(opened('renders/outside.mp4')).rejects.toThrow('is a link');
  await expect(opened('renders/inside.mp4')).rejects.toThrow('is a link');
  await expect(opened('renders/tool.mp4')).rejects.toThrow("isn't a video");
  await expect(opened('renders/../../other.mp4')).rejects.toThrow('not a path inside');

  // Must come last, as it replaces `renders` itself by a link. The folder is checked before the
  // file, so it doesn't matter that `own.mp4` is gone.
  const [lent, borrowed] = [join(project, 'renders'), join(root, 'borrowed')];
  await mkdir(borrowed);
  await rm(lent, { recursive: true });
  await symlink(borrowed, lent);
  await expect(opened('renders/own.mp4')).rejects.toThrow("project's own renders folder");
});
