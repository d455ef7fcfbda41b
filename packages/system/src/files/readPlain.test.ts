/*
 * Tries the file readers and `unlessDamaged` on input that is not a sound file. The first two
 * tests use real temporary folders, removed when each test ends; the last hands over ready-made
 * failures and touches no disk.
 */
import { appendFile, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { runFile } from '../process/runFile.ts';
import { appendJsonLines, readJsonLines, readJsonOr } from './jsonFile.ts';
import { readPlain } from './readPlain.ts';
import { unlessDamaged } from './retryWhileBusy.ts';

test.skipIf(process.platform === 'win32')('a pipe in the place of a file holds nobody up', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-pipe-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const pipe = join(folder, 'project.json');
  await runFile('mkfifo', [pipe]);
  // The fallback `{}` must not hide the refusal: `readJsonOr` has to reject as the other two do.
  for (const read of [readPlain, readJsonLines, (path: string) => readJsonOr(path, {})])
    await expect(read(pipe)).rejects.toThrow('is not a file');
});

test('a line that was cut off does not take the next one with it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-lines-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, 'log.jsonl');
  await appendJsonLines(file, [1]);
  // No line end follows the fragment, so the next append meets an unfinished line, and 2 must
  // still come back.
  await appendFile(file, '{"cut');
  await appendJsonLines(file, [2, 3]);
  expect(await readJsonLines(file)).toEqual([1, 2, 3]);
});

test.each([
  { why: 'a missing file', failure: Object.assign(new Error(), { code: 'ENOENT' }), is: 'nothing' },
  { why: 'a damaged one', failure: new SyntaxError(), is: 'nothing' },
  { why: 'one that another program holds', failure: Object.assign(new Error('held'), { code: 'EBUSY' }), is: 'held' },
])('$why is $is to who writes it anew', async ({ failure, is }) => {
  // A `SyntaxError` carries no code and so gives 'nothing', as `ENOENT` does; `EBUSY` is thrown
  // on, and its message 'held' comes out.
  const read = unlessDamaged(Promise.reject(failure), 'nothing');
  expect(await read.catch(({ message }: Error) => message)).toBe(is);
});
