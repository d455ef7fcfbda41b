/*
 * Checks what is told of two versions of a page, and how many lines count as added and removed
 * between two texts. Each page case builds small pages, runs them through `pageChanges` and
 * flattens the facts to short strings, so that a row shows kind, element and values at a glance.
 * Order counts in these lists: what the walk over the new page finds comes first, removals come
 * last.
 */
import { expect, test } from 'vitest';
import { countLines } from './countLines.ts';
import { pageChanges } from './pageChanges.ts';

/**
 * The film's root has an id and stays the same element in all cases built with this, so a case
 * differs only in what it passes. `seconds` sets the length on the root, and `script` runs on
 * after the timeline `tl` is made.
 */
const page = (body: string, { css = '', script = '', seconds = 5 } = {}) =>
  `<!doctype html><style>${css}</style><div id="film" data-composition-id="film" data-duration="${seconds}">${body}</div>` +
  `<script>const tl = gsap.timeline({ paused: true }); ${script}</script>`;

// An empty `facts` is a claim too: the page did change, but nothing certain can be said of one
// element.
test.each([
  {
    why: 'a heading without an id is retyped, not replaced',
    before: page('<h1>One</h1>'),
    after: page('<h1>Two</h1>'),
    facts: ['retyped One→Two'],
  },
  {
    why: 'a page that was written anew without its edit ids has changed only where it differs',
    before: page('<h1 data-vna-id="a">One</h1><div data-vna-id="b"><p data-vna-id="c">Same</p></div>'),
    after: page('<h1>Two</h1><div><p>Same</p></div>'),
    facts: ['retyped One→Two'],
  },
  {
    why: 'a colour in the style sheet belongs to its element',
    before: page('<p id="a">x</p>', { css: '#a { color: red; left: 2px }' }),
    after: page('<p id="a">x</p>', { css: '#a { color: blue; left: 2px }' }),
    facts: ['recoloured a red→blue'],
  },
  {
    why: 'so it does in a scene that is written in a template',
    before: `<template>${page('<p id="a">x</p>', { css: '#a { color: red }' })}</template>`,
    after: `<template>${page('<p id="a">x</p>', { css: '#a { color: blue }' })}</template>`,
    facts: ['recoloured a red→blue'],
  },
  {
    why: 'a class that two elements share tells nothing of one',
    before: page('<p id="a" class="b">x</p><p id="c" class="b">y</p>', { css: '.b { color: red }' }),
    after: page('<p id="a" class="b">x</p><p id="c" class="b">y</p>', { css: '.b { color: blue }' }),
    facts: [],
  },
  {
    why: 'an element that gets the class of another looks different, and the other as before',
    before: page('<p id="a">x</p><p class="b">y</p>', { css: '.b { color: red }' }),
    after: page('<p id="a" class="b">x</p><p class="b">y</p>', { css: '.b { color: red }' }),
    facts: ['restyled a'],
  },
  {
    why: 'of two elements with one id nothing is told',
    before: page('<p id="a">x</p><p id="a">y</p>'),
    after: page('<p id="a">z</p>'),
    facts: [],
  },
  {
    why: 'a script that breaks has not lost its tweens',
    before: page('<p id="a">x</p>', { script: 'tl.to("#a", { x: 1 })' }),
    after: page('<p id="a">x</p>', { script: 'tl.to("#a", { x: 1 }' }),
    facts: [],
  },
  {
    why: 'what is inside a new element, or one that has moved, is not told again',
    before: page('<div id="a" style="left: 1px"><p id="b">x</p></div>'),
    after: page('<div id="a" style="left: 9px"><p id="b">x</p></div><section id="n"><p id="m">y</p></section>'),
    facts: ['moved a', 'added n'],
  },
  {
    why: 'a tween that runs at another time animates nothing anew',
    before: page('<p id="a">x</p><p id="b">y</p>', { script: 'tl.to("#a", { x: 9 }, 1); tl.to("#b", { y: 9 }, 1);' }),
    after: page('<p id="a">x</p><p id="b">y</p>', { script: 'tl.to("#a", { x: 9 }, 2); tl.to("#b", { y: 5 }, 1);' }),
    facts: ['animated b'],
  },
  {
    why: 'a film that is the body of its page has a colour and a length too',
    before: '<body data-composition-id="film" data-duration="5" style="background: red"><p id="a">x</p>',
    after: '<body data-composition-id="film" data-duration="8" style="background: blue"><p id="a">x</p>',
    facts: ['recoloured red→blue', 'length 5→8'],
  },
  {
    why: 'a longer film',
    before: page('<p id="a">x</p>'),
    after: page('', { seconds: 8 }),
    facts: ['length film 5→8', 'removed a'],
  },
])('$why', ({ before, after, facts }) => {
  // Parts that are missing fall out, so an element without an id leaves no gap: `retyped One→Two`.
  // Values show only where the fact has a `from`; props are not compared here, nor is the text of
  // an added element.
  const told = pageChanges(before, after, { isFilm: true }).map(({ kind, name, from, to }) =>
    [kind, name.id, from !== undefined && `${String(from)}→${String(to)}`].filter(Boolean).join(' '),
  );
  expect(told).toEqual(facts);
});

// Columns are before, after, added, removed. A line break at the end makes no line of its own, and
// an empty text has no lines. In the second row `a` is cut off as a common start, then `b c`
// against `x c d` share one line: 3 − 1 added, 2 − 1 removed. In the last row `a b c` stay in
// order, so only `d` counts, once on each side.
test.each([
  ['a\nb\nc\n', 'a\nb\nc\n', 0, 0],
  ['a\nb\nc', 'a\nx\nc\nd', 2, 1],
  ['', 'a\nb\n', 2, 0],
  ['a\nb\nc\nd', 'd\na\nb\nc', 1, 1],
])('%j to %j', (before, after, added, removed) => {
  expect(countLines(before, after)).toEqual({ added, removed });
});
