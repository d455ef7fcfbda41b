/*
 * Checks that one blank line stays text, while two, or ten spaces, are named as a gap in gapWords'
 * words.
 */
import { expect, test } from 'vitest';
import { gapWords, promptGaps } from './promptGaps.ts';

test.each([
  ['a\n\nb', ['a\n\nb']],
  ['a\n\n\nb', ['a', '2 blank lines', 'b']],
  [`a\n${' '.repeat(10)}b`, ['a', '10 spaces', 'b']],
  [`a\n${' '.repeat(9)}\nb`, ['a', '1 blank line and 9 spaces', 'b']],
])('%j', (text, shown) => {
  expect(promptGaps(text).map((piece) => ('text' in piece ? piece.text : gapWords(piece)))).toEqual(shown);
});
