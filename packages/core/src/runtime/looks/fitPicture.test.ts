/*
 * Pins the exact transform for each fit in a wide box.
 */
import { expect, test } from 'vitest';
import { fitPicture } from './fitPicture.ts';

test.each([
  { objectFit: 'fill', lies: 'translate(0px, 0px) scale(2, 1)' },
  { objectFit: 'contain', lies: 'translate(50px, 0px) scale(1, 1)' },
  { objectFit: 'cover', lies: 'translate(0px, -50px) scale(2, 2)' },
  { objectFit: 'none', lies: 'translate(-100px, -150px) scale(4, 4)' },
  { objectFit: 'scale-down', lies: 'translate(50px, 0px) scale(1, 1)' },
])('a picture of 400 pixels, drawn with 100, lies in its box by $objectFit', ({ lies, objectFit }) => {
  // The ratios are 2 across and 1 down; cover takes 2, leaving 100 - 200 = -100 pixels of height,
  // and 50% of that is -50px.
  const box = { width: 200, height: 100 };
  expect(fitPicture({ objectFit, objectPosition: '50% 50%' }, box, { width: 100, height: 100 }, 400)).toBe(lies);
});
