import { expect, test } from 'vitest';
import { addCurvePoint } from './curvePoints.ts';
import { analyseScopes } from './scopes.ts';
import { wheelKeyStep } from './wheelKeyStep.ts';

test('a point joins a curve where it belongs, within what the curve may say', () => {
  const tone = { kind: 'rgb', min: 0, max: 1 } as const;
  const ends = [
    [0, 0],
    [1, 1],
  ] as const;
  expect(addCurvePoint(ends, 0.5, 1.3, tone)).toEqual({
    points: [
      [0, 0],
      [0.5, 1],
      [1, 1],
    ],
    selected: 1,
  });
  const full = Array.from({ length: 16 }, (_, at) => [at / 15, at / 15] as const);
  expect(addCurvePoint(full, 0.5, 0.5, tone)).toBeUndefined();
});

test('keys turn a wheel and change how much of its colour there is', () => {
  const wheel = { hue: 355, amount: 0.4 };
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
  expect([waveform[0], waveform[256 + 127]]).toEqual([255, 128]);
  expect([parade[0], parade[768], parade[1536]]).toEqual([255, 255, 255]);
  expect(vectorscope[127 * 256 + 128]).toBe(383);
});
