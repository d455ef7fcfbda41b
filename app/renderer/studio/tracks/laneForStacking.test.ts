/*
 * Stacks one clip over or under another and checks which row laneForStacking names for it, an
 * existing one or a new one.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { laneForStacking } from './laneForStacking.ts';

// Rows from the top: title, photo, ground, music.
const film = clips(['title', 3, 0, 4], ['photo', 2, 2, 9], ['ground', 1, 0, 9], ['music', 0, 0, 9]);
const clip = (id: string) => film.find((one) => one.id === id)!;

// Ground lasts from 0 to 9, so title's row, taken from 0 to 4, has no room for it and a new row
// opens at 1, between title and photo.
test.each([
  ['over what has room above it', 'ground', 'title', true, { row: 2, insertRow: 0 }],
  ['a new row where that is taken', 'ground', 'photo', true, { row: 2, insertRow: 1 }],
  ['under the lowest', 'title', 'ground', false, { row: 0, insertRow: 3 }],
  ['nothing where the rows say so', 'title', 'photo', true, null],
  ['no sound', 'music', 'photo', true, null],
] as const)('%s', (_, id, crossed, isForward, expected) => {
  expect(laneForStacking(clip(id), clip(crossed), isForward, film)).toEqual(expected);
});

// Late starts at 5, after ground has ended at 4, so both fit in row 0.
test('a free row is taken before a new one opens', () => {
  const free = clips(['late', 3, 5, 9], ['photo', 2, 0, 4], ['ground', 1, 0, 4]);
  expect(laneForStacking(free[2]!, free[1]!, true, free)).toEqual({ row: 0, insertRow: null });
});
