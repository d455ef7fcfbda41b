/*
 * Pins down which start tags the scanner finds and where their attributes stand, then how the
 * rewrites built on those offsets change a single tag's text.
 */
import { expect, test } from 'vitest';
import { setTagAttribute, setTagStyleProperty } from './patchTag.ts';
import { scanHtmlTags } from './scanTags.ts';

const names = (html: string) => scanHtmlTags(html).map(({ name }) => name);

// A comment may also end in `--!>`, a closing tag may have capitals and a space, and a "<" opens a
// tag only when a letter follows it at once.
test.each([
  ['<!-- <p> --!><script>"<div>"</SCRIPT ><b>', ['script', 'b']],
  ['<a href="x>y" b=c/d><i', ['a', 'i']],
  ['<!-- never closed <p>', []],
  ['<plaintext><b>', ['plaintext']],
  ['1 < 2 <3></b><P>', ['p']],
])('tags of %s', (html, expected) => {
  expect(names(html)).toEqual(expected);
});

test('attributes keep their places', () => {
  const html = `<p a = 'x"y' B c=d/e disabled>`;
  const [tag] = scanHtmlTags(html);
  expect(tag!.attributes.map(({ name, value, start, end }) => [name, value, html.slice(start, end)])).toEqual([
    ['a', 'x"y', `a = 'x"y'`],
    ['b', '', 'B'],
    ['c', 'd/e', 'c=d/e'],
    ['disabled', '', 'disabled'],
  ]);
});

// The rewrites run while this table is built, so one that throws breaks the loading of the file
// and not a single case. In the third row both `a` and `A` go: removal works from the last match
// to the first, which keeps the earlier offsets valid.
test.each([
  [setTagAttribute('<img a="1"/', 'b', { kind: 'value', value: '"' }), '<img a="1" b="&quot;" /'],
  [setTagAttribute('<a href=x/', 'b', { kind: 'boolean' }), '<a href=x/ b'],
  [setTagAttribute('<p a=1 b  A=2 c', 'a', { kind: 'remove' }), '<p b c'],
  [setTagAttribute('<p a="1"b="2"', 'a', { kind: 'remove' }), '<p b="2"'],
  [setTagStyleProperty('<p style', 'top', '0'), '<p style="top: 0"'],
  [setTagStyleProperty(`<p style='a:"x;y";;b : url(c;d)'`, 'a', null), `<p style='b: url(c;d)'`],
  [
    setTagStyleProperty('<p style="font-family: &quot;A; B&quot;; top: 0"', 'top', '1px'),
    '<p style="font-family: &quot;A; B&quot;; top: 1px"',
  ],
  [setTagStyleProperty('<p style=top:0', 'left', '&'), '<p style="top: 0; left: &amp;"'],
  [setTagStyleProperty('<p', 'left', null), '<p'],
])('a tag becomes %s', (written, expected) => {
  expect(written).toBe(expected);
});
