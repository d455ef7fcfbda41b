import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runFile } from '../process/runFile.ts';
import { readJsonLines, readJsonOr } from './jsonFile.ts';
import { readPlain } from './readPlain.ts';

test.skipIf(process.platform === 'win32')('a pipe in the place of a file holds nobody up', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-pipe-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const pipe = join(folder, 'project.json');
  await runFile('mkfifo', [pipe]);
  for (const read of [readPlain, readJsonLines, (path: string) => readJsonOr(path, {})])
    await expect(read(pipe)).rejects.toThrow('is not a file');
});
