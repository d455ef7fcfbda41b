/*
 * Tests how questions about a film are answered from its source: the snippets that shape an
 * element, the element map and its refs, the timeline report and the definitions a tween needs.
 * Sources are strings served by small `read` functions, so no files or browser are involved.
 */
import { openSource } from '@vantora/core/source/openSource.ts';
import { expect, test } from 'vitest';
import { definitionFinder } from './definitions.ts';
import { elementMapOf } from './elementMap.ts';
import { pageTarget } from './inspectFilm.ts';
import { fitSnippets, mergeSnippets, snippetAt, snippetsOf } from './snippets.ts';
import { type SourcedEvent, timelineReport } from './timelineReport.ts';

const page = `<style>
.card { color: red }
h1 { margin: 0 }
.other { color: blue }
</style>
<div data-composition-id="film">
  <h1 id="title" class="card">One</h1>
  <p>Two</p>
</div>
<script>
const tl = gsap.timeline({ paused: true });
tl.from("#title", { y: 10 }, 0)
  .to("p", { x: 1 }, 1)
  .to("#title", { y: 0 }, 2);
</script>`;

// The template tag is put on the first line of the page, so both forms have the same line numbers
// and share one expectation.
test.each([
  { form: 'a page', text: page },
  { form: 'a template', text: `<template>${page}</template>` },
])(
  'an element of $form comes with the lines that shape it, letter for letter, and with no others',
  async ({ text }) => {
    const read = async (file: string) => (file === 'index.html' ? text : null);
    const found = await snippetsOf({ id: 'title' }, 1, { read, descendants: false });
    const merged = await mergeSnippets(found, read);
    expect(merged.map(({ id, kind }) => [id, kind])).toEqual([
      ['index.html:2-3', ['style']],
      ['index.html:7-7', ['markup']],
      ['index.html:12-12', ['animation']],
      ['index.html:14-14', ['animation']],
    ]);
    // Splitting on a piece that occurs once gives exactly two parts. This also proves that the
    // code was copied without a change.
    for (const { code, uniqueInFile } of merged) expect(page.split(code).length === 2).toBe(uniqueInFile);
  },
);

test('lines that no answer could hold come one piece after another', async () => {
  const script = Array.from({ length: 90 }, (_, at) => `${at} ${'é'.repeat(at === 50 ? 900 : 40)}`).join('\n');
  const read = async () => script;
  const shown: string[] = [];
  // Asks again for whatever was left out until nothing is.
  for (let left = ['a.js:1-90']; left.length;) {
    const asked = await Promise.all(left.map((id) => snippetAt(id, read)));
    const { kept, omitted } = fitSnippets(
      await mergeSnippets(
        asked.map((one) => one!),
        read,
      ),
      1000,
    );
    // Without some progress in each round the loop would never end.
    expect(kept.length).toBeGreaterThan(0);
    shown.push(...kept.map(({ code }) => code));
    left = omitted;
  }
  // `parseFloat` reads the number at the head of each line. Sorted, they must be 0 to 89 once
  // each, so no line is lost or repeated, not even the long one.
  const lines = shown.join('\n').split('\n');
  expect(lines.map(parseFloat).toSorted((a, b) => a - b)).toEqual(Array.from({ length: 90 }, (_, at) => at));
  expect(shown.every((code) => Buffer.byteLength(code) <= 1000)).toBe(true);
});

test('the map has the elements of every scene once, and each of its refs leads back to that element', async () => {
  // Holds the awkward cases: a tag inside a script's string, which is no element; an id and a
  // class that need escaping; and a scene that names the film's page again, which must not add
  // that page twice.
  const files: Record<string, string> = {
    'index.html': `<div data-composition-id="film" id="1st.take">
      <div data-composition-id="list" data-composition-src="scenes/list.html"></div>
      <script>const text = '<b class="never">';</script>
    </div>`,
    'scenes/list.html': `<template><ul data-composition-id="list">
      <li class="row is-on">A</li><li class="row w-1/2">B</li><li>C</li>
      <div data-composition-src="index.html"></div>
    </ul></template>`,
  };
  const readFile = async (file: string) => files[file] ?? null;
  const map = await elementMapOf(readFile);
  expect(map.map(({ tag }) => tag).join(' ')).toBe('div div ul li li li div');
  // Entry 4 is the second `li`. "w-1/2" is dropped as unstable, and "row" is shared with the first
  // `li`, so two match and only the place tells them apart.
  expect(map[4]).toMatchObject({
    parent: map[2]!.ref,
    groupSelector: 'li.row',
    siblingMatchCount: 2,
    relative: 'li:nth-child(2)',
  });
  // Goes the whole way round: from the ref to a target, and from the target back to the same
  // opening tag.
  for (const { ref, file, start } of map) {
    const { source } = await pageTarget({ ref }, readFile);
    expect(openSource(files[file]!).find(source!)?.sourceCodeLocation?.startOffset, ref).toBe(start);
  }
});

/**
 * Makes an animation event on the film's page; the tween's name, the times and the element's id
 * are what the tests vary.
 */
const event = (tween: string, start: number, end: number, id = 'title'): SourcedEvent => ({
  kind: 'animation',
  tween,
  composition: 'film',
  start,
  end,
  values: { y: 0 },
  element: { tag: 'h1', classes: [], target: { id, selector: `#${id}`, selectorIndex: 0, sourceFile: 'index.html' } },
});
const film = { generation: 'g', seconds: 10 };

// The first move runs from 1 to 2 and the second from `b` to `b + 1`. With `b` at 1.5 they share
// half a second, at 2 they only touch, and at 3 a second lies between them.
test.each([
  { why: 'two moves that meet', b: 2, boundary: 2, told: 'touch at an endpoint only, no positive-duration overlap' },
  { why: 'two moves at once', b: 1.5, boundary: 1.8, told: 'intervals overlap' },
  { why: 'what comes next, handed over', b: 2, boundary: 1.5, told: 'endpoint handoff: NO duration overlap' },
  { why: 'what comes next, after a gap', b: 3, boundary: 1.5, told: 'ends 2s; NO duration overlap on this target.' },
])('the timeline tells of $why', ({ b, boundary, told }) => {
  const { text } = timelineReport([event('a', 1, 2), event('b', b, b + 1)], { boundary }, film);
  expect(text).toContain(told);
});

test('repeats of one call are one line, and long answers go on', () => {
  // Three starts a second apart, half a second each, on three elements but from one tween: hence
  // one group with a spacing of 1s.
  const repeated = [1, 2, 3].map((start) => event('a', start, start + 0.5, `n${start}`));
  const { text, groupCount } = timelineReport(repeated, {}, film);
  expect([groupCount, text]).toEqual([
    1,
    expect.stringContaining('3 events; span is not continuous activity; each 0.5s; approx. start spacing 1s'),
  ]);
  // Words without an id of their own differ only in `selectorIndex`, and the report should fold
  // them into one entry with a count.
  const words = [0, 1, 2].map((place) => {
    const { element, ...word } = event('a', 1, 2, `n${place}`);
    const target = { selector: '.word', selectorIndex: place, sourceFile: 'index.html' };
    return { ...word, element: { ...element, tag: 'span', classes: ['word'], target } };
  });
  expect(timelineReport(words, {}, film).text).toContain('span class="word" ×3');
  const many = Array.from({ length: 90 }, (_, at) => event(`t${at}`, at, at + 1, `n${at}`));
  // With 90 groups, offsets 0 and 40 lead on to 40 and 80. The last ten end the list, which null
  // tells.
  const pages = [0, 40, 80].map((offset) => timelineReport(many, { offset, generation: 'g' }, film).nextOffset);
  expect(pages).toEqual([40, 80, null]);
});

test('a tween comes with the definitions that it needs, also through others, but not with their namesakes', () => {
  // `c` inside `f` is its parameter, so the outer `const c` must not come along. `a` is needed
  // only through `b`, and `b` only through `f`.
  const script = 'const a = 1; const b = a * 2; const c = 3; function f(c) { return c + b } tl.to("p", { x: f(1) });';
  const found = definitionFinder(script)({ start: script.indexOf('tl.to'), end: script.length });
  expect(found.map(({ start, end }) => script.slice(start, end))).toEqual([
    'const a = 1;',
    'const b = a * 2;',
    'function f(c) { return c + b }',
  ]);
});
