/*
 * Draws small synthetic pictures from brightness functions, reduces each to squares of light and
 * contrast, and checks on which side of 20 their largest difference falls.
 */
import { expect, test } from 'vitest';
import { largestDifference, squaresOf } from './comparePictures.ts';

const [width, height] = [64, 48];
/**
 * Both colour planes are a flat 128, so their squares add no difference.
 */
const picture = (light: (x: number, y: number) => number) =>
  squaresOf(
    Uint8Array.from({ length: width * height * 1.5 }, (_, at) =>
      at < width * height ? light(at % width, Math.floor(at / width)) : 128,
    ),
    { width, height },
    'yuv420p',
  );
/**
 * Mean 130, deviation 30: against a flat 130 only contrast differs, by 30 * 1.6 = 48.
 */
const stripes = (x: number) => (x % 4 < 2 ? 100 : 160);
const disc = (x: number, y: number) => (Math.hypot(x - 32, y - 24) < 20 ? 230 : 20);

test.each([
  { why: 'a blur that is missing, though the light is the same', one: stripes, other: () => 130, isSeen: true },
  { why: 'a canvas at half its size', one: disc, other: (x: number, y: number) => disc(x * 2, y * 2), isSeen: true },
  {
    why: 'a missing word',
    one: (x: number, y: number) => (x > 50 && y > 40 ? stripes(x) : 40),
    other: () => 40,
    isSeen: true,
  },
  {
    why: 'fine detail that lies half a pixel aside',
    one: stripes,
    // Gives 100, 130, 160, 130: the deviation drops from 30 to about 21.2, which counts as 14.
    other: (x: number) => (stripes(x) + stripes(x + 1)) / 2,
    isSeen: false,
  },
  {
    why: 'an edge that lies a little aside',
    one: disc,
    other: (x: number, y: number) => disc(x + 0.6, y),
    isSeen: false,
  },
])('$why: $isSeen', ({ one, other, isSeen }) => {
  expect(largestDifference(picture(one), picture(other)) > 20).toBe(isSeen);
});
