/*
 * Teaches gsap the extra eases before any tween is built, then seeks a paused four-second tween
 * from 0 to 100 and compares its rounded place at each second.
 */
import { gsap } from 'gsap';
import { expect, test } from 'vitest';
import { teachEases } from '../runtime/teachEases.ts';

teachEases(gsap);

test.each([
  ['hold', [0, 0, 0, 100]],
  ['spring(0)', [59, 91, 98, 100]],
  ['spring(1)', [115, 99, 100, 100]],
  ['wiggle(2, uniform, 0.5)', [50, 0, -50, 0]],
  ['wiggle(2, sideways)', [-94, 0, 44, 0]],
  ['cubic-bezier(0.42, 0, 0.58, 1)', [13, 50, 87, 100]],
])('a tween with the ease %s moves so', (ease, places) => {
  const thing = { x: 0 };
  const timeline = gsap.timeline({ paused: true }).to(thing, { x: 100, duration: 4, ease });
  // Rounding a tiny negative number gives -0, which `toEqual` tells apart from 0; `|| 0` evens
  // that out.
  expect([1, 2, 3, 4].map((second) => (timeline.seek(second), Math.round(thing.x) || 0))).toEqual(places);
});
