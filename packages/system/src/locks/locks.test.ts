/*
 * Tests both layers of locking: the queue within one process and the lock file between several.
 * Work notes in an array or a file when it ran, and the order or the final count shows whether
 * turns overlapped. Separate processes are real Node children, as the queue in memory does not
 * reach them.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

import { afterAll, expect, test } from 'vitest';

import { runFile } from '../process/runFile.ts';
import { withFileLock } from './withFileLock.ts';
import { withLockFile } from './withLockFile.ts';

const folder = mkdtempSync(join(tmpdir(), 'locks-'));
afterAll(() => rmSync(folder, { recursive: true }));

test('works on one path run in order, also after a failure, and hear what was ahead', async () => {
  const seen: unknown[] = [];
  const path = join(folder, 'project');
  const work = (name: string, kind: string) =>
    withFileLock(
      path,
      async () => {
        // Gives the others a chance to cut in, which would show in the order.
        await new Promise(setImmediate);
        seen.push(name);
        if (name === 'first') throw new Error('failed');
      },
      { kind, onWait: (_ms, kinds, count) => seen.push([kinds, count]) },
    );
  await Promise.allSettled([work('first', 'import'), work('second', 'trash'), work('third', 'undo')]);
  // What was ahead is noted on asking, not on starting: the third still lists two kinds, though
  // both are done by then.
  expect(seen).toEqual([[[], 0], 'first', [['import'], 1], 'second', [['import', 'trash'], 2], 'third']);
});

test('a turn may take its own path again, but what it leaves running may not', async () => {
  const path = join(folder, 'home');
  const seen: string[] = [];
  let later: Promise<void> | undefined;
  await withFileLock(path, async () => {
    await withFileLock(path, () => seen.push('nested'));
    // The timer inherits the first turn, but fires after it is over, while the next one runs its
    // 30 ms. So it has to queue.
    later = new Promise((done) => setTimeout(done, 5)).then(() =>
      withFileLock(path, () => void seen.push('left over')),
    );
  });
  await withFileLock(path, async () => {
    await new Promise((done) => setTimeout(done, 30));
    seen.push('next turn');
  });
  await later;
  expect(seen).toEqual(['nested', 'next turn', 'left over']);
});

test('several processes that find a dead holder’s lock never work at the same time', async () => {
  const lock = join(folder, 'count.lock');
  const count = join(folder, 'count');
  writeFileSync(count, '0');
  const holding = (work: string) => {
    const here = JSON.stringify(fileURLToPath(new URL('withLockFile.ts', import.meta.url)));
    const script = `
      import { readFileSync, writeFileSync } from 'node:fs';
      const { withLockFile } = await import(${here});
      for (let turn = 0; turn < 10; turn++) await withLockFile(${JSON.stringify(lock)}, async () => { ${work} });`;
    return runFile(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  };
  // Killed this way, the child never reaches the `finally` that removes its lock.
  await expect(holding(`process.kill(process.pid, 'SIGKILL');`)).rejects.toThrow();
  expect(existsSync(lock)).toBe(true);
  // The pause between reading and writing would lose counts if two overlapped; three children with
  // ten turns make 30.
  const one = () =>
    holding(`
      const before = Number(readFileSync(${JSON.stringify(count)}));
      await new Promise((done) => setTimeout(done, 2));
      writeFileSync(${JSON.stringify(count)}, String(before + 1));`);
  await Promise.all([one(), one(), one()]);
  expect(readFileSync(count, 'utf8')).toBe('30');
  expect(await withLockFile(lock, () => withLockFile(lock, () => 'nested'))).toBe('nested');
});

test('a holder whose work gets on is waited for, and one that stands still is not', async () => {
  const lock = join(folder, 'copy.lock');
  writeFileSync(lock, JSON.stringify({ pid: 1, machine: { host: 'elsewhere' } }));
  // Each time the 20 ms run out, the size is compared: 1 to 2 and 2 to 3 begin the wait anew, 3 to
  // 3 ends it.
  const sizes = ['1', '2', '3', '3'];
  const progress = async () => (sizes.length > 1 ? sizes.shift()! : sizes[0]!);
  await expect(withLockFile(lock, () => 'taken', { limitMs: 20, progress })).rejects.toThrow('still writing there');
  expect(sizes).toEqual(['3']);
});
