/*
 * Pins down the arithmetic behind the colour controls with inputs small enough to work out by
 * hand. The functions are called directly, without a page or a canvas, and pixels are written as
 * flat lists of red, green, blue and opacity. Most cases sit at an edge: a full curve, hues on
 * both sides of 0°, transparent pixels, values past their range.
 */
import { expect, test } from 'vitest';
import { addCurvePoint, type CurvePoint } from './curvePoints.ts';
import { sampleSecondaryKey } from './sampleSecondaryKey.ts';
import { analyseScopes } from './scopes.ts';
import { wheelKeyStep } from './wheelKeyStep.ts';

test('a point joins a curve where it belongs, within what the curve may say', () => {
  const tone = { kind: 'rgb', min: 0, max: 1 } as const;
  const ends: CurvePoint[] = [
    [0, 0],
    [1, 1],
  ];
  // The output 1.3 is cut to the domain's 1, and `selected` is the place after sorting, not the
  // end of the list.
  expect(addCurvePoint(ends, 0.5, 1.3, tone)).toEqual({
    points: [
      [0, 0],
      [0.5, 1],
      [1, 1],
    ],
    selected: 1,
  });
  // Sixteen points fill a curve, so a further one is refused rather than put in the place of
  // another.
  const full = Array.from({ length: 16 }, (_, at): CurvePoint => [at / 15, at / 15]);
  expect(addCurvePoint(full, 0.5, 0.5, tone)).toBeUndefined();
});

test.each([
  [
    30,
    [
      [30, 0.4],
      [150, 0],
      [270, 0],
    ],
    0,
  ],
  [
    300,
    [
      [60, 0],
      [180, 0],
      [300, 0.4],
    ],
    2,
  ],
])('the first point of a curve around the colours, at %i°, gets the two that it needs', (hue, points, selected) => {
  // The two others lie 120° and 240° further on and change nothing. From 300° they wrap to 60° and
  // 180°, so the made point comes last, at index 2.
  expect(addCurvePoint([], hue, 0.4, { kind: 'hue', min: -1, max: 1 })).toEqual({ points, selected });
});

test('a correction is about the colours around the picked place: greys of any hue, reds across the ends of the circle', () => {
  const pixelsOf = (...colors: number[][]) => new Uint8ClampedArray(colors.flat());
  const grey = pixelsOf([128, 128, 128, 255], [130, 130, 130, 255]);
  expect(sampleSecondaryKey(grey, 2, 1, 0, 0)?.hue).toEqual({ center: 0, range: 180, softness: 0 });
  // 350° and 10°, and a green that is not there.
  const reds = pixelsOf([255, 0, 42, 255], [255, 42, 0, 255], [0, 255, 0, 0]);
  // The place 1.9 falls in column 1, and the default radius of 2 takes in all three pixels. The
  // green has no opacity and so no weight.
  const key = sampleSecondaryKey(reds, 3, 1, 1.9, 0.5)!;
  // The mean of the two reds may come out just above 0° or just below 360°; both are right.
  expect(Math.min(key.hue.center, 360 - key.hue.center)).toBeLessThan(0.5);
  expect(key.saturation).toEqual({ min: 0.8, max: 1, softness: 0.1 });
  expect(sampleSecondaryKey(pixelsOf([9, 9, 9, 0]), 1, 1, 0, 0)).toBeUndefined();
});

test('keys turn a wheel and change how much of its colour there is', () => {
  const wheel = { hue: 355, amount: 0.4 };
  // 355 + 10 passes the end of the circle and comes out as 5.
  expect(wheelKeyStep(wheel, 'ArrowRight', true)).toEqual({ hue: 5, amount: 0.4 });
  expect(wheelKeyStep(wheel, 'ArrowDown', false)).toEqual({ hue: 355, amount: 0.39 });
  expect(wheelKeyStep(wheel, 'End', false)).toEqual({ hue: 355, amount: 1 });
  expect(wheelKeyStep(wheel, 'a', false)).toBeUndefined();
});

test('scopes count a pixel by its light, its place and its colour, as much as it is opaque', () => {
  // White, half of a grey, nothing.
  const pixels = new Uint8ClampedArray([255, 255, 255, 255, 128, 128, 128, 128, 9, 9, 9, 0]);
  const { histogram, parade, vectorscope, waveform } = analyseScopes(pixels, 3, 1);
  expect([histogram[255], histogram[128], histogram[9]]).toEqual([255, 128, 0]);
  // Each column has 256 cells with the lightest first: white is cell 0 of column 0, and grey 128
  // is cell 255 − 128 = 127 of column 1.
  expect([waveform[0], waveform[256 + 127]]).toEqual([255, 128]);
  expect([parade[0], parade[768], parade[1536]]).toEqual([255, 255, 255]);
  // White and grey have no colour, so both land in the middle cell, with 255 + 128 = 383.
  expect(vectorscope[127 * 256 + 128]).toBe(383);
});
