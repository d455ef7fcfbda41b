/*
 * Checks which texts are refused as a gradient, what the others are read as, and how stops are
 * coloured and sorted.
 */
import { expect, test } from 'vitest';
import { formatGradient, gradientColorAt, inOrder, parseGradient } from './gradient.ts';

// The last text fits the outer pattern, from its first bracket to its last, and is refused only
// because a bracket closes too early inside.
test.each([
  undefined,
  '',
  'none',
  'url(a.png)',
  'linear-gradient(red, blue',
  '(red)',
  'radial-gradient(red, blue), linear-gradient(0deg, white, black)',
])('%s is not one gradient', (text) => {
  expect(parseGradient(text)).toBeNull();
});

// Only the named fields are compared. A stop without a place gets its share of the way, so the
// middle one of three lies at 50, and 140% is cut to 100.
test.each([
  ['repeating-conic-gradient(red, blue)', { kind: 'conic', repeating: true, angle: 0, centerX: 50, centerY: 50 }],
  [
    'radial-gradient(circle at 30% 70%, red, blue)',
    { shape: 'circle', radialSize: 'farthest-corner', centerX: 30, centerY: 70 },
  ],
  ['radial-gradient(ellipse 40% 60%, red, blue)', { shape: 'ellipse', centerX: 50, centerY: 50 }],
  ['linear-gradient(to left top, red, blue)', { angle: 315 }],
  ['linear-gradient(0.25turn, red, blue)', { angle: 90 }],
  [
    'linear-gradient(rgba(0, 0, 0, 0.5) 20%, red, blue 140%)',
    {
      angle: 180,
      stops: [
        { color: 'rgba(0, 0, 0, 0.5)', position: 20 },
        { color: 'red', position: 50 },
        { color: 'blue', position: 100 },
      ],
    },
  ],
  ['radial-gradient(red, red, blue)', { stops: [0, 50, 100].map((position) => expect.objectContaining({ position })) }],
])('%s', (text, read) => {
  const gradient = parseGradient(text)!;
  expect(gradient).toMatchObject(read);
  // Writing and reading again must give back every field, not just those listed above.
  expect(parseGradient(formatGradient(gradient))).toEqual(gradient);
});

test('a new stop has the colour that was there', () => {
  // At 40.25 the gap of 0.5 counts as 1, so the share is 0.25 and red is 63.75, written as 64. At
  // 65.25 the share is 24.75 / 49.5, one half.
  const gradient = parseGradient('linear-gradient(90deg, #000000 40%, #ff0000 40.5%, #ffffff 90%)')!;
  expect([0, 40, 40.25, 65.25].map((at) => gradientColorAt(gradient, at))).toEqual([
    '#000000',
    '#000000',
    'rgba(64, 0, 0, 1)',
    'rgba(255, 128, 128, 1)',
  ]);
});

test('a stop that is moved past others is written between them, and stays the one in hand', () => {
  const gradient = parseGradient('linear-gradient(90deg, red 0%, blue 100%, green 64%)')!;
  // Green is third as written and second by place, so the held index goes from 2 to 1.
  const { held, value } = inOrder(gradient, 2);
  expect([held, formatGradient(value)]).toEqual([1, 'linear-gradient(90deg, red 0%, green 64%, blue 100%)']);
});
