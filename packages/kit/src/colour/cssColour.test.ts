/*
 * Runs written colours through the parser, with null for text that it must refuse.
 */
import { expect, test } from 'vitest';
import { parseCssColor } from './cssColour.ts';

test.each([
  [' #0F08 ', [0, 255, 0, 136 / 255]],
  ['transparent', [0, 0, 0, 0]],
  ['rgba(300, -4, 10.6, 2)', [255, 0, 11, 1]],
  ['rgb(100% 0% 20% / 50%)', [255, 0, 51, 0.5]],
  ['#12345', null],
  ['rgb(1, 2)', null],
  ['rgb(1 2 / 3 / 4)', null],
  ['rgb(1, 2, 3, 4 / 5)', null],
  ['oklch(0.5 0.1 20)', null],
])('%s', (text, channels) => {
  const colour = parseCssColor(text);
  // Object.values follows the order in which the parser writes its keys.
  expect(colour && Object.values(colour)).toEqual(channels);
});
