/*
 * Imitates an app that ends in the middle of writing two pages, then checks that the recovery
 * leaves both old or both new and removes the note.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pagesBeingWritten, takeBackCutShortWrite, withWriteNoted } from './cutShortWrites.ts';

// One of two pages written means the write is undone; with both written there is nothing to take
// back.
test.each([
  { done: ['a.html'], left: 'old' },
  { done: ['a.html', 'b.html'], left: 'new' },
])('an app that ends after writing $done leaves both pages $left', async ({ done, left }) => {
  const project = await mkdtemp(join(tmpdir(), 'cut-short-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const pages = ['a.html', 'b.html'];
  for (const path of pages) await writeFile(join(project, path), 'old');
  const writes = pages.map((path) => ({ path, now: Buffer.from('old'), after: 'new' }));
  await new Promise<void>((ended) => {
    void withWriteNoted(project, writes, async () => {
      for (const path of done) await writeFile(join(project, path), 'new');
      ended();
      // Never settling keeps the note on disk, as its removal waits for the write to end.
      await new Promise(() => {});
    });
  });

  expect(await pagesBeingWritten(project)).toEqual(pages);
  await takeBackCutShortWrite(project);
  expect(await Promise.all(pages.map((path) => readFile(join(project, path), 'utf8')))).toEqual([left, left]);
  expect(await pagesBeingWritten(project)).toEqual([]);
});
