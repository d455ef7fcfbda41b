/*
 * Feeds fixed memory readings to the watcher and compares its answers.
 */
import { expect, test } from 'vitest';
import { watchPreviewTier } from './previewTier.ts';

test('previews ask for less at once, and for more when two readings agree', async () => {
  // The 10 asks only for "light", so the 50 after it needs a second 50.
  const readings = [50, 4, 50, 50, 4, 10, 50, 50].map((freePercent) => ({ freePercent }));
  const { first, look, stop } = watchPreviewTier(async () => readings.shift()!);
  const tiers = [await first];
  while (readings.length) tiers.push(await look());
  stop();
  expect(tiers).toEqual(['full', 'still', 'still', 'full', 'still', 'still', 'still', 'full']);
});
