/*
 * Runs real programs with the broker switched on and checks that callers see what a directly
 * started child would show them: whole streams, the same failures, an end in every awkward order.
 * The tests share one list of worker threads, and two of them kill a thread from it, so they build
 * on the order in which they stand.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Worker } from 'node:worker_threads';

import { expect, test } from 'vitest';

import { startBroker } from './broker.ts';
import { listProcesses } from './processTable.ts';
import { runFile, runFileForBytes } from './runFile.ts';
import { startChild } from './startChild.ts';

const threads: Worker[] = [];
// Must listen before the broker starts, or the first thread could be missing from the list.
process.on('worker', (thread) => threads.push(thread));
startBroker();

const lives = async (pid: number | undefined) => (await listProcesses()).some((row) => row.pid === pid);

test('bytes pass both ways whole and in order, far more than fits on the way', async () => {
  const input = randomBytes(12_000_000);
  expect((await runFileForBytes('cat', [], { input })).stdout.equals(input)).toBe(true);

  // With `pipes: 1` the shell finds the further pipe at descriptor 3. One line goes in and one
  // comes back over it, and `toArray` settles only when that pipe has ended.
  const child = startChild('sh', ['-c', 'read -r word <&3; echo "$word $ADDED" >&3'], {
    pipes: 1,
    env: { ADDED: 'b' },
  });
  child.pipes[0]!.write('a\n');
  expect([String(await child.pipes[0]!.toArray()), await child.ended]).toEqual(['a b\n', { code: 0, signal: null }]);
});

test.each([
  { why: 'no such program', program: 'no-such-program', failure: { reason: 'missing' } },
  { why: 'an argument that no system takes', program: 'echo', args: ['\0'], failure: { reason: 'blocked' } },
  { why: 'its own words', args: ['-c', 'echo why >&2; exit 3'], failure: { code: 3, stderr: 'why\n' } },
  { why: 'endless output', program: 'yes', options: { maxOutput: 1000 }, failure: { reason: 'output' } },
])('a run fails as it does without the thread: $why', async ({ program = 'sh', args = [], options, failure }) => {
  await expect(runFile(program, args, options)).rejects.toMatchObject(failure);
});

test('a child ends that is ended before it has started, whose output nobody reads, or whose reader has left', async () => {
  const early = startChild('sleep', ['60']);
  // Asked at once, before any news of a process id can have come back from the thread.
  await early.end(0);
  expect([await early.ended, await lives(early.pid())]).toEqual([{ code: null, signal: 'SIGKILL' }, false]);

  const [unread, left] = [startChild('yes', []), startChild('yes', [], { stderr: 'ignore' })];
  // Waits until a mebibyte lies unread here. The end is told only after the streams have closed,
  // so this backlog has to be drained without a reader.
  await expect.poll(() => unread.stdout.readableLength, { timeout: 30_000 }).toBeGreaterThanOrEqual(1 << 20);
  // Nobody ends this child: `yes` has to stop by itself once its output has nowhere to go.
  left.stdout.destroy();
  await Promise.all([unread.end(0), unread.ended, left.ended]);
  expect(await new Promise((written) => left.stdin.write('late', written))).toBeInstanceOf(Error);
});

test('a thread that dies takes its children along, and the next start has a new one', async () => {
  // `exec` lets `sleep` take over the shell's id, so the id looked up below is that of the program
  // itself. The word `ready` proves that it runs before the thread is killed.
  const child = startChild('sh', ['-c', 'echo ready; exec sleep 60']);
  await once(child.stdout, 'data');
  await threads[0]!.terminate();
  expect((await child.ended).failure?.message).toBe('the child-process thread stopped');
  await expect.poll(() => lives(child.pid()), { timeout: 30_000 }).toBe(false);
  expect((await runFile('echo', ['again'])).stdout).toBe('again\n');
});

test('a start that follows at once on the news of the thread’s death does not go to that thread', async () => {
  const child = startChild('sh', ['-c', 'echo ready; exec sleep 60']);
  await once(child.stdout, 'data');
  // Not awaited, so the next start follows on the child's end and not on the thread's.
  void threads.at(-1)!.terminate();
  await child.ended;
  expect((await runFile('echo', ['again'])).stdout).toBe('again\n');
});

test('a start for which no descriptor is left fails alone', async () => {
  // Runs in a process of its own, because it uses up every descriptor it may have. The child
  // started before that must still read its line and end with 0, hence `EMFILE 0`.
  const script = `(async () => {
    const { openSync } = require('node:fs');
    const { startBroker } = await import(${JSON.stringify(new URL('broker.ts', import.meta.url))});
    const { startChild } = await import(${JSON.stringify(new URL('startChild.ts', import.meta.url))});
    startBroker();
    const other = startChild('sh', ['-c', 'echo ready; read -r word']);
    await new Promise((ready) => other.stdout.once('data', ready));
    try { for (;;) openSync('/dev/null'); } catch {}
    const { failure } = await startChild('true', []).ended;
    other.stdin.end('on\\n');
    console.log(failure.code, (await other.ended).code + '');
  })()`;
  // The shell lowers its own limit and then becomes Node, which inherits it; `$0` is Node's path
  // and `$1` the script.
  const limited = ['-c', 'ulimit -n 256; exec "$0" --import tsx -e "$1"', process.execPath, script];
  expect((await runFile('sh', limited)).stdout).toBe('EMFILE 0\n');
});
