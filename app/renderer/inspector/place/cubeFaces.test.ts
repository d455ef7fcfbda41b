/*
 * Checks which faces of the cube are seen at a given turn, the order they are drawn in, and the
 * perspective.
 */
import { expect, test } from 'vitest';
import { cubeFaces } from './cubeFaces.ts';

const view = { centerX: 0, centerY: 0, radius: 10 };

test.each([
  ['from the front', { x: 0, y: 0, z: 0 }, ['front']],
  ['turned a little to both sides', { x: -20, y: -30, z: 0 }, ['top', 'right', 'front']],
  ['upside down', { x: 0, y: 0, z: 180 }, ['front']],
  ['from behind', { x: 0, y: 180, z: 0 }, ['back']],
])('a cube %s', (_, angles, seen) => {
  // Compared as sets, so the drawing order does not matter here.
  expect(new Set(cubeFaces(angles, view).map(({ id }) => id))).toEqual(new Set(seen));
});

test('the nearest face is drawn last, and is larger than it would be far away', () => {
  const faces = cubeFaces({ x: -20, y: -30, z: 0 }, view);
  expect(faces.at(-1)!.id).toBe('front');
  // The front lies at z 1 and the eye at 4, so its corners are scaled by 10 * 4 / (4 - 1) = 13.33.
  expect(cubeFaces({ x: 0, y: 0, z: 0 }, view)[0]!.points.split(' ')[0]).toBe('-13.33,-13.33');
});
