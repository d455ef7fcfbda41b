/*
 * Checks the memory sums against a made-up Windows listing and against this very process.
 */
import { expect, test } from 'vitest';

import { childrenMemory, residentMb, windowsRecords } from './processMemory.ts';

const row = (ProcessId: number, ParentProcessId: number, Name: string, born: number, mb: number) => {
  return {
    ProcessId,
    ParentProcessId,
    Name,
    CreationDate: `/Date(${born})/`,
    WorkingSetSize: mb << 20,
    PrivatePageCount: mb << 20,
  };
};

test("children's memory leaves out a stranger whose parent's id was used again", () => {
  // `old.exe` was born at 100, before its supposed parent at 5000, so it is left out.
  const rows = [
    row(2, 1, 'node.exe', 5000, 10),
    row(3, 2, 'FFmpeg.EXE', 6000, 40),
    row(4, 2, 'old.exe', 100, 900),
    row(5, 9, 'a.exe', 7000, 5),
  ];
  // 10 + 40 from the tree, and 5 for the process named in `roots`.
  expect(childrenMemory(JSON.stringify(rows), 1, { roots: [5] })).toEqual({
    children_private_mb: 55,
    largest_child: 'ffmpeg',
  });
  // 3500 ms of age are rounded down to 3 s.
  expect(windowsRecords(JSON.stringify(rows[1]), 9500)).toEqual([
    { name: 'FFmpeg', pid: 3, ppid: 2, age_s: 3, mb: 40 },
  ]);
});

test('a process that is gone has no memory', async () => {
  // The second id lies above the highest that Linux gives out.
  expect((await residentMb([process.pid, 2 ** 22 + 1])).map(([pid, mb]) => [pid, mb > 10])).toEqual([
    [process.pid, true],
  ]);
});
