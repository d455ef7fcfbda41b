/*
 * Holds tailPlace to one box and the things around it: which side it picks, how far along, and
 * when it answers null.
 */
import { expect, test } from 'vitest';
import { tailPlace } from './turnTail.ts';

const box = { x: 100, y: 100, width: 320, height: 120 };

// In the corner case the common stretch runs from 100 to 104, so its middle is 2 and is raised to
// 18. The box dragged away has a gap of 180, beyond the 48 allowed.
test.each([
  { why: 'a thing above it', about: { x: 200, y: 40, width: 100, height: 50 }, tail: { side: 'top', along: 150 } },
  { why: 'a wide thing below', about: { x: 0, y: 230, width: 160, height: 50 }, tail: { side: 'bottom', along: 30 } },
  { why: 'a corner has no room', about: { x: 0, y: 230, width: 104, height: 50 }, tail: { side: 'bottom', along: 18 } },
  { why: 'a thing beside it', about: { x: 430, y: 0, width: 90, height: 400 }, tail: { side: 'right', along: 60 } },
  { why: 'it was dragged away', about: { x: 200, y: 400, width: 100, height: 50 }, tail: null },
  { why: 'it lies over the thing', about: { x: 0, y: 0, width: 900, height: 400 }, tail: null },
])('$why', ({ about, tail }) => expect(tailPlace(box, about)).toEqual(tail));
