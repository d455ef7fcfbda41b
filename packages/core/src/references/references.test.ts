/*
 * Pages are written with an address in a given place, a file is renamed, and what `moveReferences`
 * returns is checked. The first group reads the names back with `filesNamedIn`, so finding and
 * rewriting have to agree about each place in the table. The second compares whole texts, which
 * also shows what has to stay as it was written. The last feeds in long, broken markup and asks
 * only that nothing throws.
 */
import { expect, test } from 'vitest';
import { filesNamedIn } from './filesNamedIn.ts';
import { moveReferences } from './moveReferences.ts';
import { filesAndFolders } from './projectPaths.ts';

/** Each place of a page that can name a file, with the address that it names it by. */
const PLACES: [place: string, write: (address: string) => string][] = [
  ['a source', (at) => `<img src="${at}">`],
  ['a source without quotes', (at) => `<img src=${at.replaceAll(' ', '%20')}>`],
  ['a source set', (at) => `<img srcset="other.png 1x, ${at.replaceAll(' ', '%20')} 2x">`],
  ['a poster', (at) => `<video poster='${at}'></video>`],
  ['a track', (at) => `<video><track src="${at}"></video>`],
  ['a drawing', (at) => `<svg><image xlink:href="${at}"/></svg>`],
  ['a drawing of today', (at) => `<svg><use href="${at}#part"/></svg>`],
  ['a style sheet', (at) => `<style>p { background: url( '${at}' ) }</style>`],
  ['an escaped address', (at) => `<style>p { background: url(${at.replaceAll(' ', '\\ ')}) }</style>`],
  ['a set of pictures', (at) => `<style>p { background: image-set("${at}" 1x type("image/png")) }</style>`],
  ['an inline style', (at) => `<p style="background: url(&quot;${at}&quot;)"></p>`],
  ['an import', (at) => `<style>@import "${at}" screen;</style>`],
  ['a font', (at) => `<style>@font-face { font-family: A; src: local("a.png"), url("${at}") format("woff2") }</style>`],
  ['an animation', (at) => `<div data-lottie-src="${at}"></div>`],
  ['a colour table', (at) => `<img data-color-grading='{"lut": {"src": "${at}"}}'>`],
  ['a variable', (at) => `<div data-composition-variables='[{"id":"a","type":"image","default":"${at}"}]'></div>`],
  ['a value', (at) => `<div data-variable-values='{"a": "${at}"}'></div>`],
  ['data of a script', (at) => `<div data-frames="${at}"></div>`],
  ['a module', (at) => `<script type="module">import { a } from "./${at}";</script>`],
  ['a module that comes later', (at) => `<script type="module">const a = await import("./${at}");</script>`],
  ['an import map', (at) => `<script type="importmap">{"imports": {"a": "./${at}"}}</script>`],
  ['a script', (at) => `<script>const picture = new Image(); picture.src = \`${at}\`;</script>`],
  ['a script with a mistake', (at) => `<script>picture.src = "${at}"; let = ;</script>`],
  ['a list', (at) => `<script type="application/json">["${at}"]</script>`],
  ['a template', (at) => `<template><img src="${at}"></template>`],
];
/**
 * The space in the second name tries the escapes as well: `%20` in a source without quotes or a
 * source set, a backslash in a bare `url(`.
 */
const names = ['pictures/old.png', 'pictures/my old.png'];

test.each(PLACES.flatMap(([place, write]) => names.map((name) => ({ place, write, name }))))(
  '$place names $name, also once that is renamed',
  ({ write, name }) => {
    const has = filesAndFolders([name, 'scenes/one.html']);
    // The module places write `./` before the address. `./../pictures/old.png` becomes
    // `../pictures/old.png`, so that all places name the file in the same way from `scenes/`.
    const page = write(`../${name}`).replace('./../', '../');
    expect(filesNamedIn(page, 'scenes/one.html', has).map(({ path }) => path)).toContain(name);

    const now = 'pictures/new.png';
    const move = {
      from: 'scenes/one.html',
      to: 'scenes/one.html',
      placeOf: (path: string) => (path === name ? now : path),
    };
    const after = moveReferences(page, { ...move, has });
    // `has` knows the old name alone, so the new one is looked up in a project that has
    // everything.
    expect(filesNamedIn(after, 'scenes/one.html', () => true).map(({ path }) => path)).toContain(now);
    expect(after).not.toContain('old');
    // A move that changes no place has to give the page back character for character, so quotes
    // and escapes must not be tidied on the way.
    expect(moveReferences(page, { ...move, placeOf: (path) => path, has })).toBe(page);
  },
);

const has = filesAndFolders([
  'a.png',
  'r&d.png',
  'media/sea view.mp4',
  'scenes/one.html',
  'scenes/b.html',
  'frames/1.png',
]);
const rename = (text: string, from: string, to: string, page = 'index.html') =>
  moveReferences(text, {
    from: page,
    to: page,
    // `from` may be a file or a folder. With `media` to `films`, `media/sea view.mp4` keeps its
    // rest from the slash on and becomes `films/sea view.mp4`. The slash in the test keeps a
    // folder such as `mediaold` from matching.
    placeOf: (path) => (path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path),
    has,
  });

// Each row renames `file[0]` to `file[1]`. New names are escaped for the place they stand in:
// between single quotes `'` becomes `%27`, while `#` and `%` would else begin a fragment or an
// escape. `r&amp;d.png` has to be read as `r&d.png` to be found, and the `&` of the new name is
// written as `&amp;` again.
test.each([
  {
    why: 'the rest of the address and all other text stay',
    was: `<img src='../media/sea%20view.mp4?v=2&x#t=1'   ><img src="other.png"><a href="https://a.example/sea view.mp4">`,
    file: ['media/sea view.mp4', 'media/new place/sea.mp4'],
    page: 'scenes/one.html',
    is: `<img src='../media/new%20place/sea.mp4?v=2&x#t=1'   ><img src="other.png"><a href="https://a.example/sea view.mp4">`,
  },
  {
    why: 'a name may hold anything',
    was: `<img src='a.png'>`,
    file: ['a.png', "Mum's #2, 100%.png"],
    is: `<img src='Mum%27s %232, 100%25.png'>`,
  },
  { why: 'without quotes', was: '<img src=a.png>', file: ['a.png', 'b c.png'], is: '<img src="b c.png">' },
  {
    why: 'with a reference in it',
    was: '<img src="r&amp;d.png?v=1">',
    file: ['r&d.png', 'q&amp.png'],
    is: '<img src="q&amp;amp.png?v=1">',
  },
  { why: 'a word is no file', was: '<a href="constructor">', file: ['a.png', 'b.png'], is: '<a href="constructor">' },
  {
    why: 'from the project’s folder, as scenes often do',
    was: '<img src="media/sea view.mp4"><i data-composition-src="scenes/b.html">',
    file: ['media', 'films'],
    page: 'scenes/one.html',
    is: '<img src="films/sea view.mp4"><i data-composition-src="scenes/b.html">',
  },
  {
    why: 'a folder that a script completes',
    was: "<script>const at = (n) => 'frames/' + n + '.png', or = (n) => `./frames/${n}.png`;</script>",
    file: ['frames', 'pictures/boat'],
    is: '<script>const at = (n) => "pictures/boat/" + n + \'.png\', or = (n) => `./pictures/boat/${n}.png`;</script>',
  },
])('a renamed file: $why', ({ was, file: [from, to], page, is }) => {
  expect(rename(was, from!, to!, page)).toBe(is);
});

test.each([
  '<img srcset="',
  '<style>@import url(',
  '<style>a{b:url("\\',
  '<script>import',
  '<p style="',
  '<img srcset=",,,, (',
  '<style>/*',
  '<script type="importmap">{"',
  '<p data-color-grading="{',
  '<script>`${',
  '<style>\\',
  '<p data-a="%%%E0%A4',
  '<style>((((',
])('a page that goes on with %s for ever is read to its end', (start) => {
  // Each beginning is followed by 20,000 copies of itself or of a sign that opens something, so a
  // reader that calls itself once for each would run out of stack. The page moves to another
  // folder and `has` agrees to everything, so that whatever is taken for an address goes through
  // the rewriting too.
  for (const more of [start, ' ', '(', '[', 'a.b ', '"', '\\', '/*', '${', '{"lut":'])
    expect(() =>
      moveReferences(start + more.repeat(20_000), { from: 'a.html', to: 'b/a.html', has: () => true }),
    ).not.toThrow();
});
