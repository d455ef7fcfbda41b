/*
 * Checks with real files that readOnce joins simultaneous requests by content, and that it refuses
 * other kinds of file and paths outside the project.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createReadOnce } from './readOnce.ts';

test('one recording under two names, asked for at once, is one job', async () => {
  const project = await mkdtemp(join(tmpdir(), 'read-once-'));
  onTestFinished(() => rm(project, { recursive: true }));
  for (const name of ['a.wav', 'b.wav']) await writeFile(join(project, name), 'sound');
  const jobs: string[] = [];
  const readOnce = createReadOnce({
    isReadable: async () => false,
    hasLiveJob: (key) => jobs.includes(key),
    // The job appears only a turn later, so the second request must be held back by the entry
    // still under way, not by hasLiveJob.
    enqueue: (key) => new Promise(setImmediate).then(() => void jobs.push(key)),
    noteAsked: () => {},
  });
  // c.txt is never written: its name alone refuses it.
  const answers = await Promise.all(['a.wav', 'b.wav', 'c.txt'].map((name) => readOnce(project, name)));
  expect([answers.map(({ kind }) => kind), jobs.length]).toEqual([['queued', 'queued', 'unavailable'], 1]);
  await expect(readOnce(project, '../a.wav')).rejects.toThrow('not a path inside');
});
