/*
 * Checks that resizing from a corner gives the shift that keeps the opposite corner in place.
 */
import { expect, test } from 'vitest';
import { sizeFromCorner } from './turnedBox.ts';

/**
 * Sine and cosine leave tiny remainders at 180°, which an exact comparison would trip over.
 */
const rounded = <Numbers extends object>(numbers: Numbers) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, Math.round(value as number)]));

test.each([
  { side: { x: 1, y: 1 }, degrees: 0, shift: { x: 0, y: 0 } },
  { side: { x: -1, y: 1 }, degrees: 0, shift: { x: -20, y: 0 } },
  { side: { x: 1, y: 1 }, degrees: 180, shift: { x: -20, y: -10 } },
])('from the corner $side at $degrees° the opposite one stays', ({ side, degrees, shift }) => {
  // It grows by 20 and 10; drawn from the left, x must shift by -20.
  const box = { x: 0, y: 0, width: 100, height: 50 };
  expect(rounded(sizeFromCorner(box, degrees, side, { width: 120, height: 60 }).shift)).toEqual(shift);
});
