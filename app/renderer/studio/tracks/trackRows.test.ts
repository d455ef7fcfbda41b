/*
 * Checks that a picture clip sharing more than half of the shorter one's time with another gets a
 * higher floor, and that this floor's row comes above.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { rowsOf } from './trackRows.ts';

test('clips of one number that would hide each other have rows of their own, the later one on top', () => {
  const all = clips(['one', 0, 0, 4], ['over', 0, 1, 4], ['next', 0, 4, 3], ['blend', 0, 6.5, 3], ['title', 1, 0, 2]);
  expect(rowsOf(all).map(({ authored, floor, clips: own }) => [authored, floor, ...own.map(({ id }) => id)])).toEqual([
    [1, 0, 'title'],
    [0, 1, 'over'],
    [0, 0, 'one', 'next', 'blend'],
  ]);
});
