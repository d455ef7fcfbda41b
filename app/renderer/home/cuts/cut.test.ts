/*
 * Pins down how far a cut can be changed in a video of eight seconds, and where markers stand on a
 * strip.
 */
import { expect, test } from 'vitest';
import { changedCut, placeMarkers } from './cut.ts';

const cut = { from: 2, to: 5, title: 'Opening', rank: 1 };

test.each([
  { why: 'its start does not pass its end', part: 'from', by: 9, is: [4.6, 5] },
  { why: 'nor leaves the video', part: 'from', by: -9, is: [0, 5] },
  { why: 'its end stays in the video', part: 'to', by: 99, is: [2, 8] },
  { why: 'moved to the end, it keeps its length', part: 'move', by: 99, is: [5, 8] },
  { why: 'and at the beginning too', part: 'move', by: -Infinity, is: [0, 3] },
] as const)('$why', ({ by, is, part }) => {
  const { from, title, to } = changedCut(cut, part, by, 8);
  expect([from, to, title]).toEqual([...is, '']);
});

test('markers that begin close together stand side by side, inside the strip', () => {
  // The pass to the right gives 0, 22, 100, 198 and 220; the pass back from the edge at 200 turns
  // the last two into 156 and 178.
  const places = placeMarkers([0, 0.01, 0.5, 0.99, 1], 200);
  expect(places.map(({ left }) => left)).toEqual([0, 22, 100, 156, 178]);
  expect(places.every(({ left, room }) => left + room <= 200)).toBe(true);
});
