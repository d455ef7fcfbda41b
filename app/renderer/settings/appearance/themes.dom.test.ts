/*
 * Checks the pure functions behind the theme settings: reading a typed colour, reading a pasted
 * theme, and judging text against its background. The last test holds the app's own colours to the
 * same measure.
 */
import { DEFAULT_APPEARANCE, type Theme } from '@vantora/studio-contracts/appearance.ts';
import { expect, test } from 'vitest';
import { contrast, READABLE } from '../../frame/appearance/themeColours.ts';
import { hexFrom, isDark, readTheme, themeInForce, themeText, weakText } from './themes.ts';

const theme: Theme = { background: '#f4efe6', foreground: '#8d8577', accent: '#3ce6ac', font: 'code' };

// Three digits are doubled one by one, and spaces around them are dropped; four digits are no
// colour here.
test.each([
  ['8D8577', '#8d8577'],
  [' #abc ', '#aabbcc'],
  ['#abcd', undefined],
  ['zzzzzz', undefined],
  ['', undefined],
])('the typed colour %j reads as %j', (text, colour) => expect(hexFrom(text)).toBe(colour));

// An unknown font falls back to the default, but a bad colour refuses the whole theme.
test.each([
  { why: 'one that was copied', text: themeText(theme), read: theme },
  { why: 'an unknown font', text: JSON.stringify({ ...theme, font: 'x;}' }), read: { ...theme, font: 'archivo' } },
  { why: 'more than a colour', text: JSON.stringify({ ...theme, accent: 'url(//a)' }), read: undefined },
  { why: 'a number', text: '7', read: undefined },
  { why: 'no JSON', text: 'dark please', read: undefined },
])('a pasted theme: $why', ({ text, read }) => expect(readTheme(text)).toEqual(read));

// #777777 on white has about 4.48:1. Rounded it would read 4.5 and seem enough, so 4.4 is
// expected; #767676 just passes and gives no warning.
test.each([
  { background: '#f4efe6', foreground: '#8d8577', ratio: '3.1' },
  { background: '#1c2023', foreground: '#66706f', ratio: '3.2' },
  { background: '#777777', foreground: '#777777', ratio: '1.0' },
  { background: '#ffffff', foreground: '#777777', ratio: '4.4' },
  { background: '#ffffff', foreground: '#767676', ratio: undefined },
])('$foreground on $background is told with a colour that can be read', ({ background, foreground, ratio }) => {
  const weak = weakText({ ...theme, background, foreground });
  expect(weak?.ratio).toBe(ratio);
  if (weak) expect(contrast(weak.better, background)).toBeGreaterThanOrEqual(READABLE);
});

test('the app’s own looks can be read, and match their modes', () => {
  for (const chrome of ['paper', 'night'] as const) {
    const own = themeInForce(DEFAULT_APPEARANCE, chrome);
    // As a pair, a failure shows at once whether contrast or darkness is wrong.
    expect([weakText(own), isDark(own.background)]).toEqual([undefined, chrome === 'night']);
  }
});
