/*
 * Tests the lesson checks at two levels. Most tables go through `check`, which writes a page into
 * a fresh temporary folder, runs one check over it with `runLessonChecks` and gives back state and
 * detail as one string. The rest call the helpers directly: the log reader, the brief patterns,
 * the colours, the eases and the checks of the source. The expected sentences are compared word
 * for word in several tables, so a change of wording in a check shows up here.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { lacksOf } from './askChecks.ts';
import { checkFontFamilies, checkHeadlineRatio, checkText, checkTextSizes } from './briefChecks.ts';
import type { WatchedVideo } from './check.ts';
import { parseEase } from './eases.ts';
import { runLessonChecks } from './runChecks.ts';
import { accentOf } from './soundAndColour.ts';
import { stretchesIn } from './watchVideo.ts';

/**
 * Set anew before each test and removed after it, so no page or scene file is left for the next
 * one. `check` writes into it, and a test may add files of its own before calling that.
 */
let project: string;
beforeEach(async () => void (project = await mkdtemp(join(tmpdir(), 'checks-'))));
afterEach(() => rm(project, { recursive: true, force: true }));

/**
 * These are the app's own lesson files. The tests that read them replace exact pieces of their
 * markup, so editing a starter can break a test here.
 */
const starters = join(import.meta.dirname, '../../../../app/resources/lessons/starters');
/**
 * Ten seconds with black stretches of 0.5s and 1.2s, and a still end of 1.7s. The limits in the
 * table about the picture are chosen around these lengths.
 */
const video: WatchedVideo = {
  facts: { seconds: 10, video: null },
  black: [
    { start: 2, end: 2.5 },
    { start: 6, end: 7.2 },
  ],
  still: [{ start: 8.3, end: 10 }],
};

/** One check of a film that consists of these parts; its state and what it says. */
async function check(type: string, params: object, page: string | { body: string; script: string }, starter?: string) {
  // A string is written as it is, for tests that bring a whole page. Parts are put into a main
  // composition of 10s, with the script between the making of the timeline and its registration,
  // so it can use `tl` at once.
  const html =
    typeof page === 'string'
      ? page
      : `<div data-composition-id="main" data-start="0" data-duration="10" data-width="1920" data-height="1080">${page.body}</div>
        <script>const tl = gsap.timeline({ paused: true }); ${page.script}; window.__timelines["main"] = tl;</script>`;
  await writeFile(join(project, 'index.html'), html);
  const [result] = await runLessonChecks(
    {
      checks: [{ id: 'one', type, params: { ...params }, why: 'So' }],
      makeIt: { prompt: '', targetDurationS: 10, size: { width: 1920, height: 1080 }, brief: {} },
    },
    {
      project,
      startedAt: 0,
      starter: starter && join(starters, starter),
      steps: async () => [],
      // Answers with the fixed facts above, so what a check says about the picture does not depend
      // on the page that was written.
      watch: async () => video,
    },
  );
  // Exactly one check was given, so there is one result to read. With the state in front, a test
  // can compare the whole sentence or match the state alone.
  return `${result!.state}: ${result!.detail}`;
}

/**
 * The sentences in the table quote these texts, not the ids: `#a` appears as “Brief.” and `#b` as
 * “Build.”.
 */
const two = '<p id="a" class="word">Brief.</p><p id="b" class="word">Build.</p>';
/**
 * Shows a word within 0.1s from the given time on, so `pop('b', 1.55)` makes 1.55s the start that
 * a check should find.
 */
const pop = (id: string, at: number) =>
  `tl.fromTo("#${id}", { autoAlpha: 0 }, { autoAlpha: 1, duration: 0.1 }, ${at});`;

// Each row is a script and the exact sentence it must lead to; a row without a body gets the two
// words. The starts have to be worked out from the script: a stagger of 1 from 1s brings the
// second word at 2s, and a kick every 0.5s puts 1.55s at 50 ms from the one at 1.5s. Where a time
// such as `window.at` cannot be read, the answer must be open and not a failure, even though the
// other tween has a plain time.
test.each([
  {
    why: 'a word that is off says by how much',
    type: 'onKicks',
    params: { selector: '.word', periodS: 0.5 },
    script: pop('a', 1.04) + pop('b', 1.55),
    says: 'fail: “Build.” starts at 1.55s, 50 ms from the kick at 1.5s',
  },
  {
    why: 'a set at 0 that hides is not when a word comes',
    type: 'startsAt',
    params: { selector: '#b', s: 2 },
    script: `tl.set(".word", { autoAlpha: 0 }, 0); tl.to(".word", { autoAlpha: 1, stagger: 1 }, 1)`,
    says: 'pass: “Build.” starts at 2s.',
  },
  {
    why: 'a word that appears by a cut comes with the cut',
    type: 'startsAt',
    params: { selector: '#a', s: 3 },
    script: `tl.set("#a", { autoAlpha: 0 }, 0); tl.set("#a", { autoAlpha: 1 }, 3)`,
    says: 'pass: “Brief.” starts at 3s.',
  },
  {
    why: 'both at once is no stagger',
    type: 'stagger',
    params: { selector: '.word', count: 2 },
    script: `tl.from(".word", { y: 20 }, 1)`,
    says: 'fail: Starts at 1s, 1s: each must start after the one before',
  },
  {
    why: 'what is hidden first and shown later is not gone at the beginning',
    type: 'goneBy',
    params: { selector: '#a', s: 4 },
    script: `tl.set("#a", { autoAlpha: 0 }, 0); tl.to("#a", { autoAlpha: 1, duration: 1 }, 1)`,
    says: 'fail: “Brief.” never goes away. It should be gone by 4s.',
  },
  {
    why: 'one time that only running it tells leaves all open',
    type: 'startsAt',
    params: { selector: '#a', s: 1 },
    script: `tl.from("#a", { y: 20 }, window.at); tl.from("#b", { y: 20 }, 1)`,
    says: "unverified: Couldn't read when things move in your piece: a script works it out. Ask Zibbo to check the times.",
  },
  {
    why: 'a move that stops at its largest is no overshoot',
    type: 'overshoot',
    params: { selector: '#a', min: 1.03, max: 1.3 },
    script: `tl.fromTo("#a", { scale: 0.4 }, { scale: 1.1, duration: 1, ease: "power2.out" }, 0)`,
    says: 'fail: The logo grows to 1.1× its normal size. It stops there and never settles back. An overshoot goes past its size, then returns.',
  },
  {
    why: 'keyframes are moves as well',
    type: 'overshoot',
    params: { selector: '#a', min: 1.03, max: 1.3 },
    script: `tl.to("#a", { keyframes: { "0%": { scale: 0.4 }, "70%": { scale: 1.1 }, "100%": { scale: 1 } }, duration: 1 }, 0)`,
    says: 'pass: The logo grows to 1.1× its normal size.',
  },
  {
    why: 'a line is seen with the scene that it lies in',
    type: 'seenAt',
    params: { text: 'Six in the morning', s: 3 },
    body: '<section data-start="3" data-duration="3"><h1>Six in <i>the</i> morning</h1></section>',
    script: `const lines = ["Six in the morning"]; tl.to("h1", { scale: 1.1 }, 5)`,
    says: 'pass: “Six in the morning” comes at 3s.',
  },
  {
    why: 'five moves are more than can be judged',
    type: 'scaleSpan',
    params: { selector: '#a', from: 1, to: 1, startS: 0, endS: 5 },
    script: Array.from({ length: 5 }, (_, at) => `tl.to("#a", { scale: ${at} }, ${at})`).join(';'),
    says: "unverified: Couldn't read how its size changes. Ask Zibbo to check the move and say what it does.",
  },
])('timeline: $why', async ({ body = two, params, says, script, type }) =>
  expect(await check(type, params, { body, script })).toBe(says),
);

/**
 * She speaks from 0.5s to 4.5s, and the volume of the music matters within that stretch.
 */
const voice = '<audio id="voice" src="v.mp3" data-start="0.5" data-duration="4"></audio>';
/**
 * Gives JSON with double quotes inside, which is why the rows put the attribute in single quotes.
 */
const lane = (...points: [t: number, v: number][]) =>
  JSON.stringify({ version: 1, lanes: [{ target: 'volume', points: points.map(([t, v]) => ({ t, v })) }] });

// The limit is 0.3. A steady 0.25 stays under it, and the third row is down at 0.2 from 0.4s to
// 4.6s, which covers the whole voice. The last row is back at 1 by 4s, half a second before the
// voice ends, so being low at the start is not enough.
test.each([
  ['as loud as the voice', '', 'fail'],
  ['quiet all the way', 'data-volume="0.25"', 'pass'],
  ['low while she speaks', `data-automation='${lane([0, 1], [0.4, 0.2], [4.6, 0.2], [5, 1])}'`, 'pass'],
  ['up again before she ends', `data-automation='${lane([0, 0.2], [3, 0.2], [4, 1])}'`, 'fail'],
])('music that is %s', async (_, attributes, state) => {
  const music = `<audio id="music" src="m.mp3" data-start="0" data-duration="10" ${attributes}></audio>`;
  const said = await check('musicUnderVoice', { music: '#music', max: 0.3 }, { body: voice + music, script: '' });
  expect(said).toMatch(state);
});

test.each([
  ['blackFrames', {}, 'fail: Black for 1.20s from 2.0s'],
  ['blackFrames', { maxS: 1.5 }, 'pass: No black stretch over 1.5s'],
  ['finalHoldS', { s: 1.5 }, 'pass: The end holds for 1.5s'],
  ['finalHoldS', { s: 2 }, 'fail: The end does not hold still for 2s'],
  ['duration', { s: 12 }, 'fail: Your piece is 10s long. The brief says 12s.'],
  ['nothing like it', {}, 'unverified: This check could not run'],
])('the picture: %s %o', async (type, params, says) =>
  expect(await check(type, params, { body: two, script: '' })).toBe(says),
);

test('an edge in a log without an end lasts to the end', () => {
  // Mixes the forms a line can take: with a prefix or without, and start and end on one line or on
  // two. The last freeze has no end, so it runs to the length given as the third argument, from 8
  // to 10.
  const log = 'lavfi.freezedetect.freeze_start: 1.5\nfreeze_end: 2\n[x] black_start:0 black_end:0.9\nfreeze_start: 8';
  expect([stretchesIn(log, 'freeze', 10), stretchesIn(log, 'black', 10)]).toEqual([
    [
      { start: 1.5, end: 2 },
      { start: 8, end: 10 },
    ],
    [{ start: 0, end: 0.9 }],
  ]);
});

test('what nobody has asked about stays, however the page is written now', async () => {
  const before = await readFile(join(starters, 'launch-two-faults/index.html'), 'utf8');
  const params = { selectors: ['#scene-1', '#app-2'] };
  // An added attribute, other quotes with a line break, and a new text elsewhere all leave the two
  // named elements as they were for this check. It therefore has to compare what the page means
  // and not its characters.
  const rewritten = before
    .replace('id="scene-1"', 'data-vna-id="vna-1" id="scene-1"')
    .replace('tl.from("#scene-1"', "tl\n.from('#scene-1'")
    .replace('Download now', 'Download free');
  expect(await check('untouched', params, rewritten, 'launch-two-faults')).toMatch('pass');
  const later = rewritten.replace('<h1 data-vna-id="vna-1" id="scene-1" class="clip scene" data-start="0"', '$&.5');
  // `replace` returns the same string when it finds nothing, so this shows that the edit took
  // place before the check is asked about it.
  expect(later).not.toBe(rewritten);
  expect(await check('untouched', params, later, 'launch-two-faults')).toMatch('fail: #scene-1 changed too.');
});

test('a thing that was deleted was not moved', async () => {
  const before = await readFile(join(starters, 'launch-two-faults/index.html'), 'utf8');
  const params = { selector: '#scene-2', was: '640px' };
  const title = /<h2 id="scene-2".*<\/h2>/;
  // The page as it was, the page without the title, and the page with the title shifted. Only the
  // last counts as moved: a missing element has no new place. In the replacement, `$&` puts the
  // matched id back before the style.
  const pages = [before, before.replace(title, ''), before.replace('id="scene-2"', '$& style="translate: 0 -420px"')];
  for (const [at, state] of ['fail', 'fail', 'pass'].entries())
    expect(await check('moved', params, pages[at]!)).toMatch(state);
});

test('a scene in a file of its own counts, on the film’s clock', async () => {
  // The tween starts at 1s on the scene's own timeline, and the main page places the scene at 4s,
  // so the check must find 5s. Read on its own clock the scene would give 1s.
  const scene = `<template><div data-composition-id="two"><p id="late">Late</p></div>
    <script>const tl = gsap.timeline({ paused: true }); tl.from("#late", { opacity: 0 }, 1); window.__timelines["two"] = tl;</script></template>`;
  await mkdir(join(project, 'compositions'));
  await writeFile(join(project, 'compositions/two.html'), scene);
  const body =
    '<div data-composition-id="two" data-composition-src="compositions/two.html" data-start="4" data-duration="5"></div>';
  expect(await check('startsAt', { selector: '#late', s: 5 }, { body, script: '' })).toBe('pass: “Late” starts at 5s.');
});

// The first two briefs have all three things in different forms, digits or a word for the length
// and straight or curly quotes. The third has near misses: two apostrophes are no quotation, and
// "1980s" is no length. In the last, "story" counts as a place where the film plays.
test.each([
  ['Make a 6-second teaser, 16:9, that says "Launch day"', []],
  ['Ten seconds for our website: ‘Open from six’', []],
  [
    "It's a film that doesn't say much, as in the 1980s",
    ['No length in seconds', 'No shape or where it plays', 'No words in quotes'],
  ],
  ['A 30s story', ['No words in quotes']],
])('a brief: %s', (text, lacks) => expect(lacksOf(text, { duration: true, shape: true, quoted: true })).toEqual(lacks));

// The first two are the same colour, since 6C, 5C and E7 are 108, 92 and 231. A very dark colour
// and white give no accent at all.
test('colours of one family are one accent, and greys none', () => {
  expect([accentOf('#6C5CE7'), accentOf('rgb(108, 92, 231)'), accentOf('#14122b'), accentOf('#fff')]).toEqual([
    accentOf('#6c5ce7'),
    accentOf('#6c5ce7'),
    undefined,
    undefined,
  ]);
  expect(accentOf('#ff5fa2')).not.toBe(accentOf('#3f7bff'));
});

test('eases, by how far they go', () => {
  // Takes the largest of 101 samples from 0 to 1. A value over 1 means that the ease goes past its
  // goal: `back.out` by about a tenth, while `power3.out` only arrives.
  const most = (name: string) => Math.max(...Array.from({ length: 101 }, (_, at) => parseEase(name)!(at / 100)));
  expect([most('back.out(3.78)'), most('back.out'), most('power3.out')].map((far) => far.toFixed(2))).toEqual([
    '1.35',
    '1.10',
    '1.00',
  ]);
  // These must give undefined, so that a caller can tell an ease it cannot judge from one that
  // does not overshoot.
  for (const name of ['elastic.out(1, 0.3)', 'bounce.out', 'back.inOut', 'power2'])
    expect(parseEase(name)).toBeUndefined();
});

/**
 * Built to trip a plain search: a curly apostrophe, a tag in the middle of the sentence, one
 * family in two spellings, and a size inside a CSS comment. If that 1px counted, the row that asks
 * for exactly 48 and 96 would fail.
 */
const page = `<style>h1 { font-size: 96px; font-family: "Inter", serif } /* p { font-size: 1px } */</style>
<h1>It’s <b>here</b></h1><p style="font-size: 48px; font-family: inter">Now</p>`;

// The verdicts are worked out while the table is built, without the temporary folder. The headline
// is 96 / 48 = 2 times the next size, short of the 2.5 asked. The same missing word fails on the
// plain page and stays open once a script writes text, and styles inside a template still count.
test.each([
  [checkText(page, "it's here"), 'pass'],
  [checkText(page, 'Gone'), 'fail'],
  [checkText(`${page}<script>p.textContent = words</script>`, 'Gone'), 'unverified'],
  [checkTextSizes(page, [48, 96]), 'pass'],
  [checkTextSizes(`<template>${page}</template>`, [48, 96]), 'pass'],
  [checkHeadlineRatio(page, 2.5), 'fail'],
  [checkFontFamilies(page), 'pass'],
])('what a brief asks of the source: %o', ({ state }, expected) => expect(state).toBe(expected));
