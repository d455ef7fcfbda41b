/*
 * Checks where three boxes come to stand, by adding each offset to the place it started from.
 */
import { expect, test } from 'vitest';
import { alignBoxes, type Alignment } from './alignBoxes.ts';

/**
 * Together they cover 0 to 150 across and 0 to 100 down, from which the expected places follow.
 */
const boxes = [
  { x: 100, y: 0, width: 50, height: 10 },
  { x: 0, y: 40, width: 20, height: 30 },
  { x: 30, y: 90, width: 10, height: 10 },
];

test.each<[Alignment, number[]]>([
  ['left', [0, 0, 0]],
  ['center', [50, 65, 70]],
  ['right', [100, 130, 140]],
  ['bottom', [90, 70, 90]],
  // Gaps of 35, in the order in which they stand.
  ['across', [100, 0, 55]],
  ['down', [0, 35, 90]],
])('%s', (to, places) => {
  const axis = ['bottom', 'down'].includes(to) ? 'y' : 'x';
  expect(alignBoxes(boxes, to).map((by, at) => boxes[at]![axis] + by[axis])).toEqual(places);
});
