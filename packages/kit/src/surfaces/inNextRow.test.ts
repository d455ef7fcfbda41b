/*
 * Checks which tile the up and down arrows lead to, on a grid with rows near 0, 150 and 340 px.
 */
import { expect, test } from 'vitest';
import { inNextRow } from './inNextRow.ts';

test('the arrows go to the nearest row, and there to the tile that stands closest', () => {
  const tiles = [
    { left: 0, top: 0 },
    { left: 200, top: 0.4 },
    { left: 400, top: 0 },
    { left: 0, top: 150 },
    { left: 0, top: 340 },
    { left: 200, top: 340 },
  ];
  const from = (tile: number, isUp: boolean) => inNextRow(tiles, tiles[tile]!, isUp);
  expect(from(2, false)).toBe(3);
  expect(from(3, false)).toBe(4);
  // Tile 1 stands straight above, but the row at 150 is nearer, and tile 3 is all it has.
  expect(from(5, true)).toBe(3);
  expect(from(3, true)).toBe(1);
  // The tiles beside it lie 0.4 px higher, too little to count as a row above.
  expect(from(1, true)).toBe(-1);
  expect(from(4, false)).toBe(-1);
});
