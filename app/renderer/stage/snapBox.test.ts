/*
 * Runs snapBox over a table of cases, each with the same moving box but other neighbours, grid,
 * reach or lock, and compares both the shift and the guide lines.
 */
import type { Box } from '@vantora/studio-contracts/units.ts';
import { expect, test } from 'vitest';
import { snapBox } from './snapBox.ts';

const box = (x: number, y: number, width: number, height: number): Box => ({ x, y, width, height });

const still = { by: { x: 0, y: 0 }, lines: [] };

test.each<[string, Parameters<typeof snapBox>[1], ReturnType<typeof snapBox>]>([
  [
    'to the nearest line, drawn over both',
    { others: [box(97, 300, 500, 50)], reach: 5 },
    { by: { x: -3, y: 0 }, lines: [{ axis: 'x', at: 97, from: 100, to: 350 }] },
  ],
  ['not along a locked axis', { others: [box(97, 300, 500, 50)], reach: 5, locked: 'x' }, still],
  [
    'pulled equally to both sides it stays',
    { others: [box(97, 300, 500, 50), box(143, 300, 300, 50)], reach: 5 },
    still,
  ],
  ['out of reach', { others: [box(90, 300, 500, 50)], reach: 5 }, still],
  ['with nothing beside it', { others: [], reach: 5 }, still],
  [
    'a box wins over a line of the grid that is as near',
    { others: [box(97, 300, 500, 50)], grid: 103, reach: 3 },
    {
      by: { x: -3, y: 3 },
      lines: [
        { axis: 'x', at: 97, from: 103, to: 350 },
        { axis: 'y', at: 103, from: 97, to: 137 },
      ],
    },
  ],
])('%s', (_, snapping, expected) => {
  // On both axes the box has lines at 100, 120 and 140. A neighbour at 97 pulls by -3; one at 143
  // pulls the 140 line by +3, and the two cancel out.
  expect(snapBox(box(100, 100, 40, 40), snapping)).toEqual(expected);
});
