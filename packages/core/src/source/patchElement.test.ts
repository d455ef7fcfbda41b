/*
 * Runs the page edits on small pages held in strings and compares the text that comes out, since
 * an edit has to leave the markup around it exactly as it was written. PAGE mixes unquoted
 * attributes, upper-case tags, a comment and a script that hold look-alike tags, and content
 * inside a template, so a lookup or a rewrite that went by plain text search would show up here.
 * Small builders make the edits, and the tests go from single edits over patches and timing to
 * edit ids and removal.
 */
import { expect, test } from 'vitest';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { assignEditIds } from './editIds.ts';
import { patchElements, patchElementSource, removeElements } from './patchElement.ts';

/** Legal markup as people and agents write it. */
const PAGE = `<!doctype html>
<!-- don't read <p id=a> here -->
<body bgcolor=red>
<script>if (1 <p && "<p id='a'>") {}</script>
<P ID=a class='card big'   style='color:red;;background:url(data:a;b)' data-x=1>one &amp; two
<p class=card data-vna-id=vna-1>three<br>four</p>
<img src=a.png?b=1&c=2 class="card"/>
<template><div id="deep" data-start="1" data-end="4" hidden>x</div></template>
`;

const style = (property: string, value: string | null) => ({ type: 'inline-style', property, value }) as const;
const attribute = (property: string, value: string | null) => ({ type: 'html-attribute', property, value }) as const;
/**
 * The property is empty because a text edit writes words and never reads it.
 */
const text = (value: string) => ({ type: 'text-content', property: '', value }) as const;

test.each([
  [{ id: 'a' }, style('color', 'blue'), `style='color: blue; background: url(data:a;b)'`],
  [{ id: 'a' }, style('font-family', `"A", 'B'`), `font-family: "A", &#39;B&#39;'`],
  [{ id: 'a' }, attribute('title', 'a "b" <c>'), ` data-x=1 title="a &quot;b&quot; <c>">one`],
  [{ id: 'a' }, attribute('class', null), `<P ID=a   style`],
  [{ vnaId: 'vna-1' }, text('<b> & co'), `data-vna-id=vna-1>&lt;b&gt; &amp; co</p>`],
  [{ selector: '.card', selectorIndex: 2 }, attribute('alt', 'x'), `class="card" alt="x" />`],
  [{ id: 'deep' }, { type: 'attribute', property: 'label', value: 'y' } as const, `hidden data-label="y">x`],
  [{ id: 'gone', vnaId: 'vna-1' }, attribute('lang', 'de'), `data-vna-id=vna-1 lang="de">three`],
] satisfies [PatchTarget, Parameters<typeof patchElementSource>[2], string][])('%j %j', (target, edit, written) => {
  const after = patchElementSource(PAGE, target, edit);
  expect(after).toContain(written);

  // One stretch changed, inside one line or element: all before and behind it is as it was.
  let start = 0;
  // Each row has to change the page, since this scan stops at the first difference.
  while (after[start] === PAGE[start]) start += 1;
  let end = 0;
  // The bound keeps the common tail from running into the common head, so no character of PAGE is
  // counted twice.
  while (end < PAGE.length - start && after.at(-1 - end) === PAGE.at(-1 - end)) end += 1;
  expect(PAGE.slice(start, PAGE.length - end).length).toBeLessThan(70);
});

test.each([
  ['<p id=a><img src=a.png> Hello </p>', '<p id=a><img src=a.png> Bye </p>'],
  ['<p id=a>Hello <b>you</b></p>', '<p id=a>Bye <b>you</b></p>'],
  ['<p id=a>Hello <img src=a.png> you</p>', '<p id=a>Bye <img src=a.png> </p>'],
  ['<p id=a><span class="word">Hello</span></p>', '<p id=a><span class="word">Bye</span></p>'],
  ['<p id=a>Hello<br>you</p>', '<p id=a>Bye</p>'],
])('new words in %s take nothing else away', (html, after) => {
  expect(patchElementSource(html, { id: 'a' }, text('Bye'))).toBe(after);
});

test('of two things with one id the meant one is changed', () => {
  // Both paragraphs have the id "a", and "#a" would find the first. The edit id "two" belongs to
  // an element with the wanted id, so it decides before the id lookup or the selector gets a turn.
  const page = (second: string) => `<p id=a data-vna-id=one>x</p><p id=a data-vna-id=two>${second}</p>`;
  expect(patchElementSource(page('x'), { id: 'a', vnaId: 'two', selector: '#a' }, text('y'))).toBe(page('y'));
});

test('an edit that changes nothing, or finds nothing, changes no other element either', () => {
  const same = attribute('class', 'card big');
  // The id wins over the selector, which would lead to the second card. The class is "card big"
  // already, so nothing is written.
  expect(patchElementSource(PAGE, { id: 'a', selector: '.card', selectorIndex: 1 }, same)).toBe(PAGE);
  expect(patchElements(PAGE, [{ target: { id: 'nobody' }, operations: [same] }])).toEqual({
    html: PAGE,
    matched: [false],
  });
});

test('timing is written in its present form, many elements in one go', () => {
  // The element runs from 1 to 4. With a new start of 2 it keeps its length, 4 - 1 = 3, now
  // written as a duration in place of the end.
  const patches = [{ target: { id: 'deep' }, operations: [], timing: { start: 2, trackIndex: 3 } }];
  expect(patchElements(PAGE, patches).html).toContain(
    '<div id="deep" data-start="2" hidden data-duration="3" data-track-index="3">',
  );
});

test('edit ids go to what lacks one, and nowhere else', () => {
  const stamped = assignEditIds(PAGE);
  // A tag closed by "/" gets a blank before the slash when an attribute is added. The optional
  // group takes that blank out too, or the text could not equal PAGE again.
  expect(stamped.replaceAll(/ data-vna-id="vna-[\da-f]{10}"( (?=\/))?/g, '')).toBe(PAGE);
  // One of the four is vna-1, which PAGE has already; three are new.
  expect(stamped.match(/data-vna-id=/g)).toHaveLength(4);
  expect(assignEditIds(stamped)).toBe(stamped);
  expect(assignEditIds('<template><div><p></p></div></template>').match(/data-vna-id=/g)).toHaveLength(2);
});

test('removed elements take their line and their tweens with them', () => {
  const script = (tweens: string) => `<script>const tl = gsap.timeline();${tweens}</script>`;
  // "#in" stands inside the removed paragraph, so its tween goes as well. ".a" names a class and
  // not the id, so that tween stays.
  const moves = ' tl.to("#a", {}, 1); tl.to("#in", {}, 1); tl.to("#b", {}, 2); tl.to(".a", {}, 2);';
  expect(removeElements(`<p id=a><i id=in></i></p><p id=b></p>${script(moves)}`, [{ id: 'a' }])).toBe(
    `<p id=b></p>${script('   tl.to("#b", {}, 2); tl.to(".a", {}, 2);')}`,
  );
  // The second tween has no position and starts where the first ends, at 1. Once the first is gone
  // that time must be written out, or the second would start at 0.
  const row = '<p id=a></p>' + script('tl.to("#a", { duration: 1 }); tl.to("#b", {});');
  expect(removeElements(row, [{ id: 'a' }])).toContain('gsap.timeline(); tl.to("#b", {}, 1);');
  expect(removeElements('<body>\n  <p id=a>x</p>\n  <p id=b>y</p>\n</body>', [{ id: 'a' }])).toBe(
    '<body>\n  <p id=b>y</p>\n</body>',
  );
});
