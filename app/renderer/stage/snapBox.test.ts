import type { Box } from '@vantora/studio-contracts/units.ts';
import { expect, test } from 'vitest';
import { snapBox } from './snapBox.ts';

const box = (x: number, y: number, width: number, height: number): Box => ({ x, y, width, height });

test.each<[string, Box[], number, ReturnType<typeof snapBox>]>([
  [
    'to the nearest line, drawn over both',
    [box(97, 300, 500, 50)],
    5,
    { by: { x: -3, y: 0 }, lines: [{ axis: 'x', at: 97, from: 100, to: 350 }] },
  ],
  [
    'pulled equally to both sides it stays',
    [box(97, 300, 500, 50), box(143, 300, 300, 50)],
    5,
    { by: { x: 0, y: 0 }, lines: [] },
  ],
  ['out of reach', [box(90, 300, 500, 50)], 5, { by: { x: 0, y: 0 }, lines: [] }],
  ['with nothing beside it', [], 5, { by: { x: 0, y: 0 }, lines: [] }],
])('%s', (_, others, reach, expected) => {
  expect(snapBox(box(100, 100, 40, 40), others, reach)).toEqual(expected);
});
