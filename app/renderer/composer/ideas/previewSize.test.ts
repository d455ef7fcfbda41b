/*
 * Checks both limits: the wide film stops at the widest card, the tall one at the window's height.
 */
import { expect, test } from 'vitest';
import { previewSize } from './previewSize.ts';

test.each([
  { shape: 16 / 9, width: 760, filmHeight: 409.5 },
  { shape: 9 / 16, width: 464, filmHeight: 768 },
])('a film of $shape in a large window', ({ shape, ...size }) =>
  expect(previewSize(shape, { width: 1400, height: 1000 })).toEqual(size),
);
