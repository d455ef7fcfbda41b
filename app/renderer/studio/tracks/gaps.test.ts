/*
 * Closes gaps at five times in one row and compares the new start of each clip that planCloseGap
 * moves, by id.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { planCloseGap } from './gaps.ts';

const film = clips(
  ['a', 0, 1, 3],
  ['b', 0, 5, 7, { linkId: 'talk' }],
  ['c', 0, 8, 9],
  ['fixed', 0, 12, 13, { timelineLocked: true }],
  ['d', 0, 15, 16],
  ['talk~', 1, 5, 7, { linkId: 'talk' }],
);

// At 4, b starts at 5 and a ends at 3, so b, c and the linked sound move up by 2; d stays, being
// behind the locked clip.
test.each([
  { why: 'what comes after moves up, with what is linked to it', time: 4, moved: { b: 3, c: 6, 'talk~': 3 } },
  { why: 'the first clip moves to the beginning', time: 0.5, moved: { a: 0, b: 4, c: 7, 'talk~': 4 } },
  { why: 'a locked clip stays, and all behind it', time: 10, moved: {} },
  { why: 'a clip is no gap', time: 6, moved: {} },
  { why: 'nothing comes after the last one', time: 20, moved: {} },
])('$why', ({ time, moved }) => {
  const moves = planCloseGap(film, film[0]!.track, time);
  expect(Object.fromEntries(moves.map(({ element, updates }) => [element.id, updates.start]))).toEqual(moved);
});
