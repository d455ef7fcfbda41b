/*
 * Keeps two videos, makes both look forty days old and expects that only the one a film names is
 * left.
 */
import { existsSync } from 'node:fs';
import { mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createKeptReferences } from './keptReferences.ts';

test('after a month a kept video goes, unless a film that was begun names it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'kept-references-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const named: string[] = [];
  // The list is still empty here and is asked for later, so a name added after the keeping counts
  // too.
  const kept = createKeptReferences(join(folder, 'references'), async () => named);
  const [take, other] = await Promise.all(
    ['take.webm', 'other.mp4'].map(async (name) => {
      await writeFile(join(folder, name), '');
      return kept.keep(join(folder, name), name);
    }),
  );
  named.push(take!);
  const longAgo = new Date(Date.now() - 40 * 24 * 3_600_000);
  // It is the folder around each video that is aged, not the video.
  for (const file of [take!, other!]) await utimes(dirname(file), longAgo, longAgo);

  // Asking for a new folder is what clears out the old ones.
  await kept.newFolder();
  expect([take!, other!].map((file) => existsSync(file))).toEqual([true, false]);
});
