/*
 * Checks where a box settles beside a spot, and which point stands for a thing, with numbers that
 * can be followed by hand.
 */
import { expect, test } from 'vitest';
import { placeNearSpot, pointOnThing } from './placeNearSpot.ts';

/**
 * Just as high as the box, so only y = 0 is tried and x alone decides, in steps of 12.
 */
const room = { x: 0, y: 0, width: 600, height: 120 };
const size = { width: 100, height: 120 };
const spot = { x: 300, y: 60 };

// The box keeps 16 pixels from the spot: 312 is only 12 away, so 324 wins; on the left, 180 ends
// 20 short of it.
test.each([
  { why: 'keeps off words on its left', content: [{ x: 0, y: 0, width: 290, height: 120 }], x: 324 },
  { why: 'keeps off a drawing on its right', keepOff: [{ x: 310, y: 50, width: 200, height: 2 }], x: 180 },
  { why: 'stays where it is for a small gain', previous: { x: 335, y: 0 }, x: 335 },
  { why: 'has no place in a room too low', room: { ...room, height: 100 }, x: undefined },
])('a box $why', ({ x, ...around }) => {
  expect(placeNearSpot(spot, size, { room, content: [], keepOff: [], ...around })?.x).toBe(x);
});

const sight = { x: 100, y: 50, width: 400, height: 200 };

test.each([
  { why: 'in its middle', thing: { x: 200, y: 100, width: 100, height: 40 }, at: [250, 120] },
  { why: 'at the edge that it lies behind', thing: { x: -300, y: 100, width: 100, height: 40 }, at: [100, 120] },
  {
    why: 'in the middle of the picture where it is a sound',
    thing: { x: 0, y: 0, width: 0, height: 0 },
    at: [300, 150],
  },
])('what is said of a thing stands $why', ({ at, thing }) => {
  expect(pointOnThing(thing, sight)).toEqual(at);
});
