/*
 * Starts real programs such as `sh`, `bash`, `sleep` and `yes`, so it needs a Unix-like system.
 * Starting and ending go through `runFile`, `startChild` and `endTrees`, and `listProcesses` then
 * shows which processes are still there. The last tests start nothing: they feed prepared text to
 * the line readers and to the parsers of process listings.
 */
import { PassThrough } from 'node:stream';
import { fileURLToPath } from 'node:url';

import { expect, test } from 'vitest';

import { endTrees } from './endTree.ts';
import { listProcesses, parsePs, parseWindowsProcesses, treeOf } from './processTable.ts';
import { readLines, recordLines } from './readLines.ts';
import { type RunOptions, runFile } from './runFile.ts';
import { startChild } from './startChild.ts';

test.each<{ why: string; program: string; args?: string[]; options?: RunOptions; failure: object }>([
  { why: 'no such program', program: 'no-such-program', failure: { reason: 'missing' } },
  {
    why: 'the folder is gone',
    program: 'ls',
    options: { cwd: '/gone' },
    failure: { reason: 'missing', message: /folder "\/gone" is gone/ },
  },
  {
    why: 'its own words',
    program: 'sh',
    args: ['-c', 'echo out; echo why >&2; exit 3'],
    failure: { code: 3, stdout: 'out\n', message: /why/ },
  },
  { why: 'too long', program: 'sleep', args: ['60'], options: { timeoutMs: 50 }, failure: { reason: 'timeout' } },
  { why: 'endless output', program: 'yes', options: { maxOutput: 1000 }, failure: { reason: 'output' } },
])('a run fails with its reason: $why', async ({ program, args = [], options, failure }) => {
  // A row without a `message` gets `/./`, which still demands that the failure says something.
  const { message = /./, ...facts } = failure as { message?: RegExp };
  // A run that succeeds by mistake yields its outputs here, and these fail the check of `name`.
  const caught = await runFile(program, args, options).catch((error: Error) => error);
  expect(caught).toMatchObject({ name: 'RunFailure', ...facts, message: expect.stringMatching(message) });
});

test('a program that left something running behind is done when it has ended', async () => {
  // The shell exits at once, but `sleep` inherits its output pipe and keeps it open for ten
  // minutes. Waiting for that pipe to close would outlast the test.
  const { stdout } = await runFile('sh', ['-c', 'sleep 600 & echo $!']);
  expect((await listProcesses()).some((row) => row.pid === Number(stdout))).toBe(true);
  process.kill(Number(stdout));
});

test('ending a child ends what ignores the request and what has left its group', async () => {
  // `setsid` moves the first `sleep` to a group of its own. The trap is set before `ready` is
  // printed, so once that word arrives the shell ignores SIGTERM.
  const child = startChild('bash', [
    '-c',
    'setsid sleep 60 & sleep 60 & trap "" TERM; echo ready; while true; do sleep 60; done',
  ]);
  await new Promise((ready) => child.stdout.once('data', ready));
  const look = async () => treeOf(child.pid()!, await listProcesses());
  const inGroup = async () => (await look()).map(({ group }) => group === child.pid());
  // `treeOf` puts the group's members first, so the one that left comes last. Polling is needed
  // because `setsid` and the loop's `sleep` may not have begun yet.
  await expect.poll(inGroup).toEqual([true, true, true, false]);
  const tree = await look();
  await child.end(100);
  const left = new Set((await listProcesses()).map((row) => row.pid));
  expect(tree.filter((row) => left.has(row.pid))).toEqual([]);
  expect(await child.ended).toMatchObject({ signal: 'SIGKILL' });
});

test('a process that got the id of the one that was meant is left alone', async () => {
  const child = startChild('sleep', ['60']);
  const row = (await listProcesses()).find(({ pid }) => pid === child.pid())!;
  // The id is right but the start is five seconds off, so the row names another process. The next
  // call, with the true row, also proves that this one ended nothing.
  expect(await endTrees([{ ...row, startedAt: row.startedAt - 5000 }])).toEqual([]);
  expect(await endTrees([row])).toEqual([row]);
  expect(await child.ended).toMatchObject({ signal: 'SIGKILL' });
});

test('children die with an app that was killed hard', async () => {
  const module = JSON.stringify(fileURLToPath(new URL('startChild.ts', import.meta.url)));
  const script = `const { startChild } = await import(${module});
    console.log(startChild('sleep', ['60']).pid());
    setTimeout(() => process.kill(process.pid, 'SIGKILL'), 100);`;
  // The app is a second Node process that kills itself with SIGKILL, so no exit handler of its own
  // can clean up.
  const app = startChild(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', script]);
  const pid = await new Promise<number>((told) => readLines(app.stdout, (line) => told(Number(line))));
  // Without a real id the last check would pass for nothing, as no row would match.
  expect(pid).toBeGreaterThan(1);
  await app.ended;
  const lives = async () => (await listProcesses()).some((row) => row.pid === pid);
  await expect.poll(lives).toBe(false);
});

test('lines end in every way, also across two pieces', async () => {
  const stream = new PassThrough();
  const lines: string[] = [];
  readLines(stream, (line) => lines.push(line));
  // `a` ends at the return, and the newline that opens the next piece is dropped as part of the
  // same ending. The two bytes of `ü` come apart and must be joined before decoding.
  for (const piece of ['a\r', '\nb\rc', 'c\n\n', Buffer.from('ü').subarray(0, 1), Buffer.from('ü').subarray(1), 'end'])
    stream.write(piece);
  stream.end();
  // `readLines` listened for the end first, so the unfinished last line has been delivered by now.
  await new Promise((ended) => stream.once('end', ended));
  expect(lines).toEqual(['a', 'b', 'cc', '', 'üend']);
});

test('a record is one line, whatever its texts hold', async () => {
  const stream = new PassThrough();
  for (const piece of ['{"a":"x\u2028y', ' z"}\n\n', '{"b']) stream.write(piece);
  stream.end();
  const records: string[] = [];
  for await (const line of recordLines(stream)) records.push(line);
  expect(records).toEqual(['{"a":"x\u2028y z"}', '', '{"b']);
});

test('the other systems’ listings are read', () => {
  expect(parsePs('  12   1  12  501 Mon Mar  2 10:00:00 2026\n')).toEqual([
    { pid: 12, parent: 1, group: 12, user: 501, startedAt: Date.UTC(2026, 2, 2, 10) },
  ]);
  // For a single process PowerShell writes a bare object instead of a list.
  const item = {
    ProcessId: 7,
    ParentProcessId: 4,
    CreationDate: '/Date(1700000000000)/',
    ExecutablePath: null,
    CommandLine: 'x y',
  };
  const row = { pid: 7, parent: 4, group: 0, user: 0, startedAt: 1_700_000_000_000, program: '', line: 'x y' };
  expect([parseWindowsProcesses(JSON.stringify(item)), parseWindowsProcesses('')]).toEqual([[row], []]);
});
