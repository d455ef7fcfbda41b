import { expect, test } from 'vitest';
import { colourName } from './colourName.ts';

/** Whole pictures, averaged: paler than what they show. */
test.each([
  { why: 'dunes', colour: [196, 158, 120], is: 'orange' },
  { why: 'a wooden table', colour: [104, 76, 52], is: 'brown' },
  { why: 'fog', colour: [150, 152, 155], is: 'grey' },
  { why: 'a page of text', colour: [244, 243, 240], is: 'white' },
  { why: 'a night', colour: [18, 20, 34], is: 'black' },
  { why: 'a wine-red curtain', colour: [140, 40, 62], is: 'red' },
  { why: 'fir trees', colour: [60, 98, 74], is: 'green' },
  { why: 'the sea', colour: [64, 150, 170], is: 'teal' },
])('$why: $is', ({ colour: [red, green, blue], is }) => expect(colourName(red!, green!, blue!)).toBe(is));
