/*
 * Ends the worker thread behind a running folder watch and checks, through one list that the
 * handler and both callbacks write to, that the gap is told first and a file written afterwards
 * still arrives.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';

import { expect, onTestFinished, test } from 'vitest';

import { watchFolder } from './watchFolder.ts';

test('a watch whose thread dies tells of the gap and goes on in a new one', async () => {
  const threads: Worker[] = [];
  // Listens before the watch is made, so that its first thread is not missed.
  process.on('worker', (thread) => threads.push(thread));
  const folder = mkdtempSync(join(tmpdir(), 'watch-'));
  const told: unknown[] = [];
  const watching = watchFolder(folder, ({ changes }) => void told.push(...changes.map(({ path }) => path)), {
    onGap: () => told.push('gap'),
    onTrouble: (failure) => told.push(failure),
  });
  onTestFinished(async () => {
    await watching.close();
    rmSync(folder, { recursive: true });
  });
  await watching.ready;

  await threads[0]!.terminate();
  await expect.poll(() => told.length).toBe(1);
  // A failure would land in the same list, so this also shows that `onTrouble` stayed silent.
  expect(told).toEqual(['gap']);
  writeFileSync(join(folder, 'late'), '');
  await expect.poll(() => told).toEqual(['gap', 'late']);
});
