import { expect, test } from 'vitest';
import { breakLines } from './breakLines.ts';
import { fitTextFontSize } from './fitText.ts';

/** Every letter is as wide as the font is high, like in a typewriter. */
const typewriter = (text: string, fontSize = 1) => text.length * fontSize;

test.each([
  ['one two  three', 7, ['one two', 'three']],
  ['state-of-the-art -5', 9, ['state-of-', 'the-art', '-5']],
  ['10\u00A0km away', 6, ['10\u00A0km', 'away']],
  ['Donau\u00ADdampf\u00ADschiff', 11, ['Donaudampf-', 'schiff']],
  ['extraordinary day', 6, ['extrao', 'rdinar', 'y day']],
  ['東京です。「はい」', 4, ['東京で', 'す。「は', 'い」']],
  ['a\n\nb\n', 9, ['a', '', 'b']],
  ['', 9, ['']],
])('%j in lines of %s letters', (text, width, lines) => {
  expect(breakLines(text, width, typewriter)).toEqual(lines);
});

test.each([
  ['hello', { width: 100, height: 100, lineHeight: 1 }, 20],
  ['one two', { width: 100, height: 50, lineHeight: 1 }, 25],
  ['hello', { width: 10, height: 10, smallest: 8 }, 8],
  ['hi', { width: 900, height: 900, largest: 60 }, 60],
])('%j fills %j', (text, box, fontSize) => {
  expect(Math.abs(fitTextFontSize(text, box, typewriter) - fontSize)).toBeLessThan(0.3);
});
