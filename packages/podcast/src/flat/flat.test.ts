/*
 * Checks planFlat at ten frames a second on pages built from strings: one film that can become a
 * single video, and a table of films that must stay as they are. Small builders write the tags and
 * the matching episode rows, and planOf brings the two together. Each page in the table changes a
 * working pair of pieces in one way, and that is enough to get no plan for the whole film.
 */
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import { expect, test } from 'vitest';
import { planFlat } from './planFlat.ts';

const crop = { x: 0.1, y: 0, width: 0.8, height: 0.8 };
const row = (src: string, start: number, more: Partial<EpisodeRow> = {}): EpisodeRow => ({
  ...{ kind: 'video', src, start, duration: 2, mediaStart: 5, track: 1 },
  ...more,
});
/**
 * The style has to match the one on the second video to the letter: cropOf finds the row by source
 * and style, and without a match the page gets no plan.
 */
const rows = [row('a.mp4', 0), row('b.mp4', 2.5, { style: 'left:-12%', crop })];
const video = (id: string, src: string, start: number, more = '') =>
  `<video id="${id}" class="clip" src="${src}" data-start="${start}" data-duration="2" data-media-start="5" ${more} muted></video>`;
const first = video('one', 'a.mp4', 0, 'data-color-group="lane-a"');
const second = video('two', 'b.mp4', 2.5, 'style="left:-12%"');
/**
 * No row names this source, so it counts as a piece only through its join attribute.
 */
const blend =
  '<video src="joins/x.mp4" data-start="1.6" data-duration="0.2" data-join="x" data-join-fps="10/1"></video>';
const sound = '<audio id="s" src="s.m4a" data-start="0" data-duration="5" data-volume="0.5"></audio>';
const film = (inside: string) =>
  `<div data-composition-id="film" data-width="64" data-height="36" data-duration="5">${inside}</div>`;
const planOf = (html: string) => planFlat(html, { rows }, { num: 10, den: 1 });

test('each frame shows the last piece that plays then, or nothing; one video takes the place of all', () => {
  const plan = planOf(film(`\n  ${first}\n  ${sound}\n  ${second}\n  ${blend}\n  <p>Title</p>`))!;
  // Seconds times ten give the frames: the blend runs from 1.6 to 1.8, so from 16 up to 18. It
  // comes later on the page than a.mp4 and covers it there, after which a.mp4 shows again until
  // 20.
  expect(plan.stretches.map(({ from, piece, to }) => [piece?.src, from, to])).toEqual([
    ['a.mp4', 0, 16],
    ['joins/x.mp4', 16, 18],
    ['a.mp4', 18, 20],
    [undefined, 20, 25],
    ['b.mp4', 25, 45],
    [undefined, 45, 50],
  ]);
  expect(plan.pieces).toMatchObject([{ crop: null, lane: 'lane-a' }, { crop }, { crop: null }]);
  expect(plan.pageWith('renders/flat/x.mp4')).toMatch(
    /^<div[^>]*>\s*<audio[^>]*><\/audio>\s*<video id="podcast-flat" class="clip" src="renders\/flat\/x.mp4"[^>]*><\/video>\s*<p>Title<\/p><\/div>$/,
  );
});

test.each([
  { why: 'plays faster', page: film(first.replace('muted', 'data-playback-rate="2"') + second) },
  { why: 'is smaller', page: film(first.replace('muted', 'style="width:50%"') + second) },
  { why: 'fades in', page: film(first.replace('muted', 'data-fade-in="1"') + second) },
  { why: 'is moved by a script', page: film(`${first}${second}<script>gsap.to("#two", { x: 9 })</script>`) },
  { why: 'has a style', page: `<style>#one { opacity: 0.5 }</style>${film(first + second)}` },
  { why: 'has a picture between it and the next one', page: film(`${first}<img src="logo.png">${second}`) },
  { why: 'lies in a frame', page: film(`<div style="rotate:3deg">${first}</div>${second}`) },
])('a film in which a camera’s piece $why is rendered as it is', ({ page }) => expect(planOf(page)).toBeUndefined());
