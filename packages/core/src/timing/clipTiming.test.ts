/*
 * Fixes the rules for reading and writing clip timing on small parsed elements. Start expressions
 * are checked first by themselves, then as part of a whole reading with its diagnostics. The
 * writing cases compare the complete markup, so an attribute left over or added by mistake fails
 * them. The refusals also check that nothing was written before the error.
 */
import { expect, test } from 'vitest';
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import { parseStartExpression } from '../contract/startExpression.ts';
import { readClipTiming, writeClipTiming } from './clipTiming.ts';

const clip = (attributes: string) => parseHtmlFragment(`<div ${attributes}></div>`)[0]!;

// A hyphen without blanks belongs to the name, so "card-2" is a reference, while " - 3" after it
// is an offset.
test.each([
  ['2.5', { kind: 'absolute', value: 2.5 }],
  [' -1 ', { kind: 'absolute', value: -1 }],
  ['intro', { kind: 'reference', refId: 'intro', offset: 0 }],
  ['intro + 0.5', { kind: 'reference', refId: 'intro', offset: 0.5 }],
  ['intro+0.5', { kind: 'reference', refId: 'intro', offset: 0.5 }],
  ['card-2', { kind: 'reference', refId: 'card-2', offset: 0 }],
  ['card-2 - 3', { kind: 'reference', refId: 'card-2', offset: -3 }],
  ['', null],
  ['2s', null],
  ['one two', null],
])('start expression %j', (text, expected) => {
  expect(parseStartExpression(text)).toEqual(expected);
});

// The codes are compared in order, so the order of reports counts as well. In the third row the
// reference ends at 1, and 1 - 3 = -2 is raised to 0 before the duration of 2 is added.
test.each([
  { html: 'data-start="-4"', start: 0, end: null, codes: [] },
  { html: 'data-start="nobody"', start: null, end: null, codes: ['unresolved-start-reference'] },
  { html: 'data-start="ends-at-1 - 3" data-duration="2"', start: 0, end: 2, codes: [] },
  { html: 'data-start="2" data-end="2"', start: 2, end: 2, codes: ['deprecated-end'] },
  { html: 'data-start="2" data-end="1"', start: 2, end: null, codes: ['deprecated-end', 'end-before-start'] },
  { html: 'data-start="2" data-duration="3" data-end="5"', start: 2, end: 5, codes: [] },
  {
    html: 'data-start="2" data-duration="3" data-end="6"',
    start: 2,
    end: 5,
    codes: ['deprecated-end', 'conflicting-end'],
  },
  {
    html: 'data-layer="3" data-track-index="2"',
    start: 0,
    end: null,
    codes: ['deprecated-layer', 'conflicting-layer'],
  },
])('reads $html', ({ html, start, end, codes }) => {
  const timing = readClipTiming(clip(html), { resolveReferenceEnd: (id) => (id === 'ends-at-1' ? 1 : null) });
  expect([timing.start, timing.end, timing.diagnostics.map(({ code }) => code)]).toEqual([start, end, codes]);
});

// In the second row the start is a reference that the writer cannot resolve, so no length can be
// worked out and the old end stays. In the third, a duration of null takes the matching end away
// too; otherwise the end would bring the length back.
test.each([
  {
    from: 'data-start="1" data-end="4" data-layer="2"',
    change: {},
    to: 'data-start="1" data-duration="3" data-track-index="2"',
  },
  { from: 'data-start="a" data-end="4"', change: {}, to: 'data-start="a" data-end="4"' },
  { from: 'data-start="1" data-duration="2" data-end="3"', change: { duration: null }, to: 'data-start="1"' },
  {
    from: 'data-start="1"',
    change: { start: 0.1 + 0.2, trackIndex: 1 },
    to: 'data-start="0.30000000000000004" data-track-index="1"',
  },
])('writes $change over $from', ({ from, change, to }) => {
  const element = clip(from);
  writeClipTiming(element, change);
  expect(element.outerHTML).toBe(`<div ${to}></div>`);
});

// The valid start of 9 stands beside a bad value on purpose: it would show up in the element if
// the writer checked each value only as it wrote it.
test.each([
  { change: { start: 9, duration: -1 }, code: 'invalid-duration' },
  { change: { start: 9, duration: Infinity }, code: 'invalid-duration' },
  { change: { start: 9, trackIndex: 1.5 }, code: 'invalid-track-index' },
  { change: { start: NaN }, code: 'invalid-start' },
])('refuses $change and leaves the element alone', ({ change, code }) => {
  const element = clip('data-start="1"');
  expect(() => writeClipTiming(element, change)).toThrow(expect.objectContaining({ code }));
  expect(element.getAttribute('data-start')).toBe('1');
});
