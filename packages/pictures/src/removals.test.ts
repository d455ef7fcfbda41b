/*
 * Drives the removals with a fake worker that ends only when the test calls `finish` or its signal
 * is aborted, so the test decides the order of joining, leaving and finishing. Every start of work
 * is pushed to `works`, whose length therefore tells how many jobs were begun for how many wishes.
 * The first half shares one job among three wishes, the second shows a case that must not be
 * shared.
 */
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createRemovals, type RemovalWork } from './removals.ts';

test('who wants the same removal shares it; it ends with the last of them, and its file goes with the last who has it', async () => {
  const project = mkdtempSync(join(tmpdir(), 'removals-'));
  onTestFinished(() => rmSync(project, { recursive: true, force: true }));
  writeFileSync(join(project, 'talk.mp4'), 'talk');
  const works: (RemovalWork & { finish: () => void })[] = [];
  const work = async (asked: RemovalWork) => {
    await new Promise<void>((settle, fail) => {
      works.push({ ...asked, finish: settle });
      asked.signal.addEventListener('abort', () => fail(asked.signal.reason as Error));
    });
    const file = join(asked.folder, 'cut-out.webm');
    await writeFile(file, 'front');
    return { file, covers: { start: 0, end: 4 } };
  };
  const { isBusy, remove } = createRemovals({ here: work, service: work }, () => undefined);
  const heard: number[] = [];
  const ask = (span: { start: number; end: number } | null, signal = new AbortController().signal) =>
    remove({ project, asset: 'talk.mp4', span, way: 'here', signal, onProgress: (share) => heard.push(share) });

  const leaving = new AbortController();
  const left = expect(ask(null, leaving.signal)).rejects.toThrow();
  // The stretch has no job of its own key and falls back to the running one for the whole clip.
  const [one, stretch] = [ask(null), ask({ start: 1, end: 2 })];
  await expect.poll(() => works.length).toBe(1);
  works[0]!.onProgress(0.5);
  works[0]!.onProgress(0.4);
  leaving.abort();
  await left;
  works[0]!.finish();
  const files = await Promise.all([one, stretch]);
  // Each of the three listeners hears 0.5 once; 0.4 is dropped because progress never goes back.
  expect([heard, new Set(files.map(({ file }) => file)).size, isBusy()]).toEqual([[0.5, 0.5, 0.5], 2, false]);
  files[0].release();
  // A second release by the same holder must not count, or it would take away the other's hold and
  // both files.
  files[0].release();
  expect(files.map(({ file }) => existsSync(file))).toEqual([true, true]);
  files[1].release();
  const rooms = () => readdirSync(join(project, '.vantora/incoming'));
  // Polled, because `release` returns before the folder is cleared.
  await expect.poll(rooms).toEqual([]);

  // A whole clip does not take part in the removal of a stretch.
  const alone = new AbortController();
  const part = ask({ start: 1, end: 2 }, alone.signal);
  await expect.poll(() => works.length).toBe(2);
  const ended = Promise.allSettled([part, ask(null, alone.signal)]);
  await expect.poll(() => works.length).toBe(3);
  alone.abort();
  expect((await ended).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(works.slice(1).map(({ signal }) => signal.aborted)).toEqual([true, true]);
  await expect.poll(rooms).toEqual([]);
});
