/*
 * Tries `findRecordingBrowser` twice on one empty file: accepted while its folders are closed to
 * others, refused once one above it is open.
 */
import { chmod, mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findRecordingBrowser } from './recordingBrowser.ts';

test('a browser that another account could have replaced is not run', async () => {
  const folder = await realpath(await mkdtemp(join(tmpdir(), 'vantora-own-browser-')));
  onTestFinished(() => rm(folder, { recursive: true }));
  const program = join(folder, 'build/browser');
  await mkdir(join(folder, 'build'), { mode: 0o755 });
  await writeFile(program, '');
  expect(await findRecordingBrowser(program)).toMatchObject({ program });
  // Without the sticky bit, 0o777 lets others swap `build` itself, so the error names this folder,
  // two levels above the program.
  await chmod(folder, 0o777);
  await expect(findRecordingBrowser(program)).rejects.toThrow(`from ${folder}, because another account`);
});
