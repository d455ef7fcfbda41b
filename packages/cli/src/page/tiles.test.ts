/*
 * Cuts a picture of 1920 by 1080 into tiles for several layouts of glass, and counts on a coarse
 * grid how many tiles cover each sampled pixel. Where a tile overlaps glass, it also checks that
 * the area drawn for it reaches far enough to the left and right.
 */
import { expect, test } from 'vitest';
import { tilesOf } from './tiles.ts';

const glass = { left: 16.5, top: 82, right: 166, bottom: 98 };

test.each([
  { why: 'nothing filters', boxes: [], reach: 0 },
  { why: 'glass in view', boxes: [glass], reach: 6 },
  { why: 'two that share rows, half out of the picture', boxes: [glass, { ...glass, top: 90, right: 900, bottom: 300 }], reach: 6 }, // prettier-ignore
  { why: 'glass that takes from anywhere', boxes: [glass], reach: Infinity },
])('each pixel is drawn once, with all that it needs: $why', ({ boxes, reach }) => {
  const [width, height] = [192, 108];
  const done = Array.from({ length: height }, () => Array.from({ length: width }, () => 0));
  // Ten times as large, as a film is; one pixel in a hundred is looked at.
  const scaled = boxes.map((box) => ({ left: box.left * 10, top: box.top * 10, right: box.right * 10, bottom: box.bottom * 10 })); // prettier-ignore
  for (const { drawn, ...tile } of tilesOf(width * 10, height * 10, scaled, reach * 10)) {
    for (let y = Math.ceil(tile.top / 10); y * 10 < tile.bottom; y += 1)
      for (let x = Math.ceil(tile.left / 10); x * 10 < tile.right; x += 1) done[y]![x]! += 1;
    for (const box of scaled) {
      const isApart =
        box.left >= tile.right || box.right <= tile.left || box.top >= tile.bottom || box.bottom <= tile.top;
      if (isApart) continue;
      // Nothing beyond the picture or the box is needed, so both cap the reach; with an infinite
      // one, the box's whole visible width remains.
      const needed = {
        left: Math.max(0, box.left, tile.left - reach * 10),
        right: Math.min(width * 10, box.right, tile.right + reach * 10),
      };
      expect(drawn.left).toBeLessThanOrEqual(needed.left);
      expect(drawn.right).toBeGreaterThanOrEqual(needed.right);
    }
  }
  // A 0 in this set would be a gap between tiles, a 2 an overlap.
  expect(new Set(done.flat())).toEqual(new Set([1]));
});
