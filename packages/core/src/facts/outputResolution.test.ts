/*
 * Checks which output sizes a film may be rendered at and what is advised when one does not fit.
 * Results are compared by their kind, suggestion or part of their message, so most of the wording
 * can change freely.
 */
import { expect, test } from 'vitest';
import { checkOutputResolutionCompatibility, outputResolutionForSize, presetNamed } from './outputResolution.ts';

const film = (compositionWidth: number, compositionHeight: number) => ({ compositionWidth, compositionHeight });

// 1280 to 1920 is a scale of 1.5 and is refused, while 3840 to 1920 makes the picture smaller and
// passes.
test.each([
  [film(1920, 1080), 'landscape-4k', 'ok'],
  [film(1080, 1920), 'landscape', 'aspect-mismatch'],
  [film(1280, 720), 'landscape', 'non-integer-scale'],
  [film(3840, 2160), 'landscape', 'ok'],
] as const)('%j at %s: %s', (size, outputResolution, result) => {
  const check = checkOutputResolutionCompatibility({ ...size, outputResolution });
  expect(check.ok ? 'ok' : check.kind).toBe(result);
});

// 3840 is three times 1280. No preset is a multiple of 2560, so the largest narrower one is told.
// For 1000 × 1000 there is neither.
test.each([
  [1280, 720, 'landscape-4k'],
  [2560, 1440, 'landscape'],
  [1000, 1000, null],
])('a film of %d × %d that is asked for upright is told what fits it: %s', (width, height, suggestedResolution) => {
  const check = checkOutputResolutionCompatibility({ ...film(width, height), outputResolution: 'portrait' });
  expect(check).toMatchObject({ kind: 'aspect-mismatch', suggestedResolution });
});

test('a size is answered with its preset, or with what to ask for', () => {
  const ask = (width: number, height: number) => outputResolutionForSize({ ...film(1920, 1080), width, height });
  expect(ask(1920, 1080)).toEqual({ ok: true });
  expect(ask(3840, 2160)).toEqual({ ok: true, outputResolution: 'landscape-4k' });
  // Three times the film is a whole multiple, yet no preset has that size.
  expect(ask(5760, 3240)).toMatchObject({ ok: false, message: expect.stringContaining('such as 3840×2160 when') });
  expect(ask(1280, 720)).toMatchObject({ ok: false, message: expect.stringContaining('smaller than the composition') });
});

test('a size without a shape takes the shape of the film, and a preset stays as it is', () => {
  const upright = { width: 1080, height: 1920 };
  expect((['4k', 'hd', 'square'] as const).map((word) => presetNamed(word, upright))).toEqual([
    'portrait-4k',
    'portrait',
    'square',
  ]);
});
