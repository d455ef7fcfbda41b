/*
 * Feeds stored settings of mixed quality to storedChoices and expects each unusable field to fall
 * back alone.
 */
import { expect, test } from 'vitest';
import { storedChoices } from './exportChoices.ts';

const usual = { preset: 'standard', format: 'mp4', fps: 30, prores: 'default', crf: null };

// "MP4" and "24" fall back because case and type must match; extra names must not reach the
// result.
test.each([
  [{}, usual],
  [
    { preset: 'best', format: 'webm', fps: 60 },
    { ...usual, format: 'webm', fps: 60 },
  ],
  [
    { preset: 'high', format: 'MP4', fps: '24' },
    { ...usual, preset: 'high' },
  ],
  [
    { fps: 29.97, crf: 0, prores: 'hq', gpu: 'true' },
    { ...usual, fps: 29.97, crf: 0, prores: 'hq' },
  ],
  [{ fps: 1000, crf: 'low', constructor: 1 }, usual],
])('of the stored %j what is known is taken', (stored, choices) => {
  expect(storedChoices(stored)).toEqual(choices);
});
