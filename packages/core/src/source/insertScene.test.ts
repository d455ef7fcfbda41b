/*
 * Checks which lane, id and address a scene gets in a page, that circular mounts are refused, and
 * when a page is given a timeline script. The cases are small HTML strings, and the files of the
 * cycle check come from a plain object. A page whose timeline may sit in another file has to be
 * refused rather than given a second one.
 */
import { expect, test } from 'vitest';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { insertTween } from '../gsap/writeTweens.ts';
import { checkInsertionCycle, chooseInsertTrack, insertScene } from './insertScene.ts';
import { editTimelineScript, ensureTimelineScript, findTimelineScript } from './timelineScript.ts';

const root = (body: string, id = 'main') => `<div data-composition-id="${id}">${body}</div>`;
const clip = (track: number, start: number) =>
  `<p data-start="${start}" data-duration="2" data-track-index="${track}"></p>`;

// Each clip lasts 2 seconds and the span asked for is 0 to 2. Lane 0 is free when its clip begins
// at 9; with 0, 1 and 3 all taken a new lane 4 is made; with nothing below, 3 is next; a clip that
// begins at 2 only touches the span, so lane 1 is given.
test.each([
  [clip(0, 9) + clip(1, 0) + clip(3, 0), 1, 0],
  [clip(0, 0) + clip(1, 0) + clip(3, 0), 1, 4],
  [clip(1, 0) + clip(3, 9), 1, 3],
  [clip(1, 2), 1, 1],
])('%s: lane %d is asked for, %d is given', (body, wanted, given) => {
  const main = new HtmlDocument(root(body)).querySelector('div')!;
  expect(chooseInsertTrack(main, wanted, { start: 0, end: 2 })).toBe(given);
});

test('a scene is not put into itself', async () => {
  const mounts = (path: string) => root(`<i data-composition-src="${path}"></i>`);
  const files: Record<string, string> = { 'a.html': mounts('b.html'), 'b.html': root(''), 'c.html': mounts('c.html') };
  const check = (target: string, source: string) =>
    checkInsertionCycle(target, source, async (path) => files[path] ?? null);
  // The first file mounts the target itself. The second, c, mounts itself, which is refused
  // although the target is not met on the way.
  await expect(check('b.html', 'a.html')).rejects.toThrow('Composition insertion would create a cycle');
  await expect(check('a.html', 'c.html')).rejects.toThrow('Composition dependency cycle detected');
  await expect(check('a.html', 'b.html')).resolves.toBeUndefined();
});

// The page already holds the id card, hence card-2. A leading digit gets the prefix clip-, and the
// # is encoded because it would begin a fragment, while the space and the Cyrillic letters stay.
test.each([
  ['scenes/card.html', 'card-2', 'scenes/card.html'],
  ['scenes/01 Вступ #2.html', 'clip-01-вступ-2', 'scenes/01 Вступ %232.html'],
])('the scene %s is mounted under a free id', (path, id, address) => {
  const scene = { path, html: root('', 'card'), start: 1, track: 0 };
  const { html, hostId } = insertScene(root('<i id="card"></i>'), scene)!;
  expect(hostId).toBe(id);
  expect(new HtmlDocument(html).getElementById(id)?.getAttribute('data-composition-src')).toBe(address);
});

// A closing script tag within the id is broken by a backslash, or it would end the script early. İ
// grows longer in lower case, which would shift offsets measured on a lowercased copy. Library
// files, and a script beside data-no-timeline, do not stand in the way. Without a composition the
// name is main.
test.each([
  [
    '<body><div data-composition-id="a &amp; </script>"></div></body>',
    'window.__timelines["a & <\\/script>"] = tl;\n</script>\n</body>',
  ],
  ['<template><div data-composition-id="b"></div></template>', 'window.__timelines["b"] = tl;\n</script>\n</template>'],
  ['<body><div data-composition-id="c">İstanbul</div></body>', '</script>\n</body>'],
  ['<template><li></template><body><div data-composition-id="d"></div></body>', '</script>\n</body>'],
  ['<script src="gsap.js"></script><script src="js/three.min.js"></script>', '= tl;\n</script>'],
  ['<div data-composition-id="e" data-no-timeline></div><script src="draw.js"></script>', '= tl;\n</script>'],
  ['<p>', 'window.__timelines["main"] = tl;\n</script>'],
])('%s gets a timeline', (html, end) => {
  const made = ensureTimelineScript(html);
  expect(made.endsWith(end)).toBe(true);
  expect(findTimelineScript(made)).not.toBeNull();
  expect(ensureTimelineScript(made)).toBe(made);
});

// Neither a .min.js ending nor a remote host is enough to take a file for a library.
test.each(['js/film.min.js', 'https://example.com/film.js'])(
  'a timeline that may be in %s gets no second',
  (address) => {
    expect(() => ensureTimelineScript(`<script src="${address}"></script>`)).toThrow(`may be in “${address}”`);
  },
);

test.each(['const', 'export const'])('the timeline of a module takes new tweens: %s', (declared) => {
  const page = (script: string) => `<script type="module">import "./a.js";\n${script}</script>`;
  const made = `${declared} tl = gsap.timeline();`;
  const add = (global: boolean) =>
    editTimelineScript(
      ensureTimelineScript(page(made)),
      (script) => insertTween(script, { targetSelector: '#a', method: 'set', properties: { x: 1 }, global }).script,
    );
  // The page has its timeline already, so only the tween is new: behind the declaration on the
  // timeline or, when global, on gsap itself before it, yet after the import.
  expect(add(false)).toBe(page(`${made}\ntl.set("#a", { x: 1 }, 0);`));
  expect(add(true)).toBe(page(`gsap.set("#a", { x: 1 });\n${made}`));
});

test.each([
  '<script src="js/film.js"></script>',
  '<script type="module">import { play } from "./js/film.js"; play();</script>',
])('%s gets no second timeline', (html) => {
  expect(() => ensureTimelineScript(html)).toThrow('js/film.js”, which cannot be changed here');
});
