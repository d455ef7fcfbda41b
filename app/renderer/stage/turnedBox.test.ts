import { expect, test } from 'vitest';
import { sizeFromCorner, turn, uprightBox } from './turnedBox.ts';

const rounded = <Numbers extends object>(numbers: Numbers) =>
  Object.fromEntries(Object.entries(numbers).map(([name, value]) => [name, Math.round(value as number)]));

test.each([0, 30, 45, 90, 200])('a box turned by %i° is found again, scaled by its parents or not', (degrees) => {
  const corners = [-1, 1].flatMap((x) => [-1, 1].map((y) => turn({ x: x * 100, y: y * 40 }, degrees)));
  const [right, bottom] = [Math.max(...corners.map(({ x }) => x)), Math.max(...corners.map(({ y }) => y))];
  const around = { x: 300 - right, y: 200 - bottom, width: right * 2, height: bottom * 2 };
  const box = { x: 200, y: 160, width: 200, height: 80 };
  expect(rounded(uprightBox(around, { width: 200, height: 80 }, degrees))).toEqual(box);
  expect(rounded(uprightBox(around, { width: 100, height: 40 }, degrees))).toEqual(box);
});

test.each([
  { side: { x: 1, y: 1 }, degrees: 0, shift: { x: 0, y: 0 } },
  { side: { x: -1, y: 1 }, degrees: 0, shift: { x: -20, y: 0 } },
  { side: { x: 1, y: 1 }, degrees: 180, shift: { x: -20, y: -10 } },
])('from the corner $side at $degrees° the opposite one stays', ({ side, degrees, shift }) => {
  const box = { x: 0, y: 0, width: 100, height: 50 };
  expect(rounded(sizeFromCorner(box, degrees, side, { width: 120, height: 60 }).shift)).toEqual(shift);
});
