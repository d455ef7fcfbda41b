/*
 * Checks that styles survive the round trip between the text written and the value read back, for
 * blurs, shadows and masks.
 */
import { expect, test } from 'vitest';
import { blurOf, maskOf, maskStyle, SHADOWS, shadowOf, withBlur } from './layerStyle.ts';

// A blur of 0 removes the function, and `none` remains when nothing else is left.
test.each([
  ['brightness(1.2) blur(4px)', 10, 'brightness(1.2) blur(10px)'],
  ['blur(4px) saturate(0.5)', 0, 'saturate(0.5)'],
  ['none', 3, 'blur(3px)'],
  ['blur(4px)', 0, 'none'],
])('%s blurred by %i', (filter, pixels, text) => {
  expect(withBlur(filter, pixels)).toBe(text);
  expect(blurOf(text)).toBe(pixels);
});

test('shadows and masks are known again as a browser writes them', () => {
  // Colour first, unlike the preset, yet still recognised.
  expect(shadowOf('rgba(0, 0, 0, 0.18) 0px 8px 24px 0px')).toBe('soft');
  expect(Object.values(SHADOWS).map(shadowOf)).toEqual(Object.keys(SHADOWS));
  expect(shadowOf('rgb(1, 2, 3) 1px 1px 1px 0px')).toBe('custom');
  expect(['none', 'circle(40%)', 'inset(1px)', 'polygon(0 0)'].map(maskOf)).toEqual([
    'none',
    'circle',
    'inset',
    'custom',
  ]);
  const box = { width: 200, height: 100, radius: 12 };
  // 10% of the height of 100 gives 10px above and below.
  expect(maskStyle('inset', 'inset(10% 4px)', box)).toBe('inset(10px 4px 10px 4px round 12px)');
});
