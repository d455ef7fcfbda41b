/*
 * Checks the path from a text to its lines: measuring graphemes, preparing segments, breaking them
 * at a width and searching for the font size that fills a box. A fake measure with letters of
 * equal width makes the expected lines countable by hand. Browser behaviour comes from plain
 * objects, so no real page is needed.
 */
import { expect, test } from 'vitest';
import { breakLines, prepareText } from './breakLines.ts';
import { fitTextFontSize } from './fitText.ts';
import { engineProfileOf, graphemeAdvances, measureWithCanvas } from './measureText.ts';

/** Every letter is as wide as the font is high, like in a typewriter. */
const typewriter = (text: string, fontSize = 1) => text.length * fontSize;

// A word longer than the line is cut between letters, and its rest shares a line with what
// follows: "extraordinary day" at 6 ends in "y day". A soft hyphen shows only where the line
// breaks at it, and a closing line feed adds no empty line.
test.each([
  ['one two  three', 7, ['one two', 'three']],
  ['state-of-the-art -5', 9, ['state-of-', 'the-art', '-5']],
  ['10\u00A0km away', 6, ['10\u00A0km', 'away']],
  ['Donau\u00ADdampf\u00ADschiff', 11, ['Donaudampf-', 'schiff']],
  ['extraordinary day', 6, ['extrao', 'rdinar', 'y day']],
  ['東京です。「はい」', 4, ['東京で', 'す。「は', 'い」']],
  ['a\n\nb\n', 9, ['a', '', 'b']],
  ['a\tb cd', 9, ['a\tb', 'cd']],
  ['a\u200Bbc www.x-y.org', 2, ['a', 'bc', 'ww', 'w.', 'x-', 'y.', 'or', 'g']],
  ['made—in 2020–2024?Yes', 6, ['made—', 'in', '2020–', '2024?', 'Yes']],
  ['วันนี้อากาศดี', 8, ['วันนี้', 'อากาศดี']],
  ['', 9, []],
])('%j in lines of %s letters', (text, width, lines) => {
  expect(breakLines(prepareText(text, typewriter, { preserveHardBreaks: true }), width)).toEqual(lines);
});

test('blanks and line ends are one blank, unless they are to be kept', () => {
  expect(breakLines(prepareText(' a \n b', typewriter), 9)).toEqual(['a b']);
  // The hard break is segment 1: it lies outside the chunk's end but inside its consumed end.
  expect(prepareText('a\n', typewriter, { preserveHardBreaks: true }).chunks).toEqual([
    { startSegmentIndex: 0, endSegmentIndex: 1, consumedEndSegmentIndex: 2 },
  ]);
});

test.each([
  [{}, 0.005, false],
  [{ vendor: 'Apple Computer, Inc.', userAgent: 'Version/17 Safari/605' }, 1 / 64, false],
  [{ vendor: 'Apple Computer, Inc.', userAgent: 'CriOS/120 Safari/604' }, 0.005, true],
])('the engine of %j', (browser, lineFitEpsilon, carryCJKAfterClosingQuote) => {
  expect(engineProfileOf(browser)).toMatchObject({ lineFitEpsilon, carryCJKAfterClosingQuote });
});

test('letters that move together are measured together, and emoji as the page draws them', () => {
  // The pair "AV" is half a unit narrower than its letters, so V advances 1.5 - 1 = 0.5 after A.
  const kerned = (text: string) => text.length - (text.includes('AV') ? 0.5 : 0);
  expect(graphemeAdvances('AVE', kerned, 'pair-context')).toEqual([1, 0.5, 1]);
  expect(graphemeAdvances('😀', kerned, 'prefixes')).toBeNull();
  // The canvas would give each emoji 20, being two code units long, while the element in the page
  // reports 16; the expected sum shows that the page's width wins.
  const element = {
    getContext: () => ({ measureText: (text: string) => ({ width: text.length * 10 }) }),
    getBoundingClientRect: () => ({ width: 16 }),
    style: {},
    remove() {},
  };
  const page = { createElement: () => element, body: { append() {} } } as unknown as Document;
  expect(measureWithCanvas(page, '16px Inter')('a😀😀')).toBe(10 + 2 * 16);
});

// "one two" reaches 25 only by breaking: two lines of 25 fill the height of 50. The last two rows
// stop at the limits, and the smallest size holds even where the text does not fit.
test.each([
  ['hello', { width: 100, height: 100, lineHeight: 1 }, 20],
  ['one two', { width: 100, height: 50, lineHeight: 1 }, 25],
  ['hello', { width: 10, height: 10, smallest: 8 }, 8],
  ['hi', { width: 900, height: 900, largest: 60 }, 60],
])('%j fills %j', (text, box, fontSize) => {
  expect(Math.abs(fitTextFontSize(text, box, typewriter) - fontSize)).toBeLessThan(0.3);
});
