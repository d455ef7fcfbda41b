/*
 * Checks which mutation, if any, `planKeyframeDrop` returns when a keyframe of a two-second tween
 * is dropped at another time: within the tween, outside of it, or where it already was.
 */
import { expect, test } from 'vitest';
import { planKeyframeDrop } from './keyframeDrop.ts';

/** From second 1 to 3; `ease` is how it runs through its keyframes. */
const tween = (ease?: string) => ({
  id: 'a',
  start: 1,
  duration: 2,
  ...(ease && { ease }),
  isKeyframed: true,
  keyframes: [0, 50, 100].map((percentage) => ({ percentage, time: 1 + percentage / 50, properties: {} })),
});
const remap = (position: number, duration: number, ...places: number[]) => ({
  type: 'remap-keyframes',
  animationId: 'a',
  position,
  duration,
  remaps: [0, 50, 100].map((from, at) => ({ from, to: places[at] })),
});

// Dropping the last keyframe at 5 makes the tween run from 1 to 5, so the middle one, still at
// second 2, lands on (2 - 1) / 4 = 25%. With power1.in, half the time is a quarter of the
// progress, hence 25.
test.each([
  { why: 'within', at: 50, time: 2.5, plan: { type: 'move-keyframe', animationId: 'a', from: 50, to: 75 } },
  { why: 'back on its place', at: 50, time: 2.001, plan: null },
  { why: 'behind the end: the others keep their times', at: 100, time: 5, plan: remap(1, 4, 0, 25, 100) },
  { why: 'before the start', at: 0, time: 0, plan: remap(0, 3, 0, 66.667, 100) },
  {
    why: 'in a tween that does not run evenly',
    at: 50,
    time: 2,
    ease: 'power1.in',
    plan: { type: 'move-keyframe', animationId: 'a', from: 50, to: 25 },
  },
])('a keyframe is dropped $why', ({ at, time, ease, plan }) => {
  expect(planKeyframeDrop(tween(ease), at, time)).toEqual(plan);
});

test('the start of a plain animation goes no further back than its file', () => {
  // The time -2 is raised to 0 and the end stays at 3, which gives a duration of 3.
  expect(planKeyframeDrop({ ...tween(), isKeyframed: false }, 0, -2)).toEqual({
    type: 'update-meta',
    animationId: 'a',
    updates: { position: 0, duration: 3 },
  });
});
