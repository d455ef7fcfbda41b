/*
 * Checks `contentCrop` on drawn pictures, one with a dark block and one plain.
 */
import { expect, test } from 'vitest';
import { contentCrop } from './contentCrop.ts';

function picture(isDark: (x: number, y: number) => boolean) {
  const data = Array.from({ length: 64 * 40 }, (_, pixel) => {
    const level = isDark(pixel % 64, Math.floor(pixel / 64)) ? 20 : 250;
    return [level, level, level, 255];
  }).flat();
  return { data, width: 64, height: 40 };
}

test('a small logo fills its frame with room to spare, inside the picture; a plain picture stays whole', () => {
  // The block of 10 gets a side of 10 × 1.3 + 4 = 17. Centred on 59 it would start at 50.5, so it
  // is held to 64 − 17 = 47.
  expect(contentCrop(picture((x, y) => x >= 54 && y >= 10 && y < 20))).toEqual({
    x: 47,
    y: 6.5,
    width: 17,
    height: 17,
  });
  expect(contentCrop(picture(() => false))).toBeUndefined();
});
