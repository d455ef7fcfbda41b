/*
 * Checks what is read from a page without running it: its length, the files it names, what keeps
 * it from playing, and where its timelines end. The pages are short strings, most of them built by
 * one helper that wraps a body in a composition root. Functions passed in by the tests stand for
 * the project's files, so nothing is read from disk. Lengths and messages are compared whole, so a
 * change of wording in a problem fails here too.
 */
import { expect, test } from 'vitest';
import { filesNamedIn } from '../references/filesNamedIn.ts';
import { checkFilm } from './checkFilm.ts';
import { compositionFactsOf, filmDuration, measurePageLength, timelinesOf } from './compositionFacts.ts';

/**
 * `root` takes further attributes for the root element, such as a declared duration.
 */
const film = (body: string, root = '') => `<div data-composition-id="main" ${root}>${body}</div>`;

// `seconds` is the length that may be worked out from the timeline, `still` the one for a page
// that needs no running. A script without a declared length therefore makes `still` null, even
// where `seconds` is known. With repeats, the tween starts at 4, lasts 1 and runs twice more after
// pauses of 0.5: 4 + 1 + 2 × 1.5 = 8.
test.each([
  { why: 'declared', html: film('<script>later()</script>', 'data-duration="9"'), seconds: 9, still: 9 },
  { why: 'the last clip', html: film('<p data-start="2" data-duration="3"></p>'), seconds: 5, still: 5 },
  { why: 'a picture, which is seen for 3 s', html: film('<img src="a.png" data-start="2">'), seconds: 5, still: 5 },
  {
    why: 'its timeline, as it is played, whatever clip says it would stay longer',
    html: film(
      '<p data-start="2" data-duration="9"></p><script>const tl = gsap.timeline(); tl.to("p", { duration: 4 })</script>',
    ),
    seconds: 4,
    still: null,
  },
  {
    why: 'the last tween, with its repeats',
    html: film(
      '<script>const tl = gsap.timeline(); tl.to("p", { duration: 1, repeat: 2, repeatDelay: 0.5 }, 4)</script>',
    ),
    seconds: 8,
    still: null,
  },
  {
    why: 'a tween that never ends',
    html: film('<script>const tl = gsap.timeline(); tl.to("p", { duration: 1, repeat: -1 })</script>'),
    seconds: null,
    still: null,
  },
])('the length of a film: $why', ({ html, seconds, still }) => {
  expect([compositionFactsOf(html)?.duration, measurePageLength(html)]).toEqual([seconds, still]);
});

test('a scene lasts as long as its own clips, wherever it is mounted', async () => {
  // The mount has a start but no duration, which is what makes `filmDuration` read the scene and
  // measure it.
  const mount = (path: string) => `<i data-composition-src="${path}" data-start="2"></i>`;
  const files: Record<string, string> = {
    'a.html': film(mount('b.html')),
    'b.html': `<template>${film('<p data-start="1" data-duration="3"></p>')}</template>`,
  };
  // Worked from the inside out: the clip in b.html ends at 1 + 3 = 4, a.html mounts that at 2 and
  // ends at 6, and the film mounts a.html at 2 and ends at 8.
  expect(await filmDuration(film(mount('a.html')), async (path) => files[path] ?? null)).toBe(8);
  // The scene mounts itself. Its path is already in the chain the second time, so it is not read
  // again and the length stays unknown; without that check the calls would never end.
  expect(await filmDuration(film(mount('loop.html')), async () => film(mount('loop.html')))).toBeNull();
});

test('a page names its files from its own folder, its scenes from that of the project', () => {
  // Covers an address that climbs out of the folder, one with an escaped space and a query, and
  // two that name no project file: a remote script and a data address.
  const html = `<style>p { background: url("../a b.png") }</style><video poster="p.jpg"><source src="v%20w.mp4?x"></video>
    <i data-composition-src="scenes/b.html"></i><script src="https://cdn.example/gsap.js"></script><img src="data:,">`;
  expect(filesNamedIn(html, 'scenes/a.html').map(({ path, kind }) => [path, kind])).toEqual([
    ['a b.png', 'image'],
    ['scenes/p.jpg', 'image'],
    ['scenes/v w.mp4', 'video'],
    ['scenes/b.html', 'scene'],
  ]);
});

// Each row gives a page and all the messages expected for it, in order. An address inside a CSS
// comment or within a data address counts as no file, so that row expects none.
test.each([
  [' ', ['index.html is empty.']],
  ['<p>hello</p>', ['index.html has no element with data-composition-id, so there is no film to play.']],
  [film('<video src="a.mp4"></video><img src="here.png">'), ['The video a.mp4 is missing.']],
  [
    film('<video src="Take #3.mp4"></video>'),
    ['Take #3.mp4 is not found by its address, which ends at the "#". Write %23 in its place.'],
  ],
  [film('\n<script>\nlet x = ;\n</script>'), ['The script of index.html does not run: unexpected token in line 3.']],
  [
    film('<script>const tl = gsap.timeline()</script>'),
    ['The animations of index.html do not play, since its timeline is not put into window.__timelines.'],
  ],
  [
    film(`<style>/* url(old.png) */ p { background: url("data:image/svg+xml,<rect filter='url(%23n)'/>") }</style>`),
    [],
  ],
  [film('<script>window.__timelines = { main: gsap.timeline() }</script>'), []],
])('%s', (html, messages) => {
  expect(
    checkFilm(html, 'index.html', (path) => ['here.png', 'Take #3.mp4'].includes(path)).map(({ message }) => message),
  ).toEqual(messages);
});

test('a scene may be a template, and may name its files from the project’s folder', () => {
  const body = '<video src="assets/a.mp4"></video><audio src="b.wav"></audio><p data-composition-src="c.html"></p>';
  const scene = `<template>${film(body, 'data-duration="4"')}</template>`;
  // The video is not in scenes/assets but is found from the project's folder, so it passes. The
  // sound is found from neither and is reported by its path from the page's folder.
  const problems = checkFilm(scene, 'scenes/one.html', (path) => ['assets/a.mp4', 'c.html'].includes(path));
  expect(problems.map(({ message }) => message)).toEqual(['The sound scenes/b.wav is missing.']);
  expect(compositionFactsOf(scene)).toMatchObject({ duration: 4, scenes: ['c.html'] });
});

test('each timeline of a page is told with its end', () => {
  const script = (name: string, at: number) =>
    `<script>const ${name} = gsap.timeline(); ${name}.to("p", { x: 1, duration: 2 }, ${at});</script>`;
  // The ends are 1 + 2 = 3 and 4 + 2 = 6. The script between them makes no timeline and is left
  // out.
  expect(timelinesOf(`${script('one', 1)}<script>help()</script>${script('two', 4)}`)).toEqual([
    { name: 'one', end: 3 },
    { name: 'two', end: 6 },
  ]);
});
