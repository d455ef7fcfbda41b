/*
 * Checks how far each kind of trim may go and what moves with it: one edge, a cut shared by two
 * neighbours, the recording inside a clip, and the clips that close up behind a trim. Most cases
 * ask for more than there is room for, so that the limit decides the result.
 */
import { expect, test } from 'vitest';
import { clips } from './clips.testkit.ts';
import { planRippleAfterTrim, rollCuts, slipClips, trimClip, trimMembers } from './trims.ts';

const recording = { tag: 'video', playbackStart: 1, sourceDuration: 10 };
/**
 * The last two numbers are start and end. Clip a could play on to second 11, so it is b at 8 that
 * stops its end, while its start can go back only the one second already skipped in the recording.
 */
const film = clips(['a', 0, 2, 6, recording], ['b', 0, 8, 10], ['c', 1, 9, 11], ['music', 2, 0, 12]);
const [a] = film;

test.each([
  { why: 'the start takes the recording along', edge: 'start', delta: 1, start: 3, duration: 3, playbackStart: 2 },
  {
    why: 'nothing is there before the recording begins',
    edge: 'start',
    delta: -2,
    start: 1,
    duration: 5,
    playbackStart: 0,
  },
  { why: 'the next clip is in the way', edge: 'end', delta: 5, start: 2, duration: 6 },
  { why: 'something is always left', edge: 'end', delta: -9, start: 2, duration: 0.1 },
] as const)('$why', ({ why: _why, edge, delta, ...timing }) => {
  expect(trimClip(a!, edge, delta, film)).toEqual({ element: a, ...timing });
});

test('a gap closes for every picture behind it, on any row; sounds stay', () => {
  // The end goes from 6 to 4, which frees two seconds for whatever starts after 4.
  const shorter = trimClip(a!, 'end', -2, film);
  expect(planRippleAfterTrim(film, [shorter])!.map(({ element, start }) => [element.id, start])).toEqual([
    ['b', 6],
    ['c', 7],
  ]);
  const later = trimClip(a!, 'start', 1, film);
  // Here the gap opens in front of the trimmed clip, so that clip itself moves back from 3 to 2.
  expect(planRippleAfterTrim(film, [later])![0]).toMatchObject({ element: a, start: 2 });
  // "d" began before the gap, so it stays, and "c" has no room to come.
  const beside = clips(['a', 0, 2, 6], ['b', 0, 8, 10], ['d', 1, 1, 9], ['c', 1, 9, 11]);
  // Moving c from 9 to 7 would put it on d, which lasts until 9, so the whole plan is refused.
  expect(planRippleAfterTrim(beside, [trimClip(beside[0]!, 'end', -2, beside)])).toBeNull();
});

test('a cut moves as far as both sides of it, and their sounds, can go; nothing else does', () => {
  const seen = { tag: 'video', playbackStart: 1, sourceDuration: 6 };
  const cut = clips(
    ['a', 0, 0, 4, seen],
    ['b', 0, 4, 8, seen],
    ['c', 0, 8, 9],
    ['a~', 1, 0, 4, { ...seen, tag: 'audio' }],
  );
  const timesOf = (delta: number, members = [cut[0]!]) =>
    rollCuts(members[0]!, members, 'end', delta, cut).map(({ element, start, duration }) => [
      element.id,
      start,
      start + duration,
    ]);
  expect(timesOf(0.5)).toEqual([
    ['a', 0, 4.5],
    ['b', 4.5, 8],
  ]);
  // The first recording has one second more, the second one begins a second before.
  expect(timesOf(3)[0]).toEqual(['a', 0, 5]);
  // The second clip can start only one second earlier, and the smallest reach holds for both
  // sides, so the cut stops at 3 instead of 1.
  expect(timesOf(-3)[1]).toEqual(['b', 3, 8]);
  // No clip starts where this one ends, so there is no cut to roll.
  expect(rollCuts(cut[2]!, [cut[2]!], 'end', 1, cut)).toEqual([]);
  // Both are linked: the cut behind the second one stays.
  expect(timesOf(0.5, cut.slice(0, 2))).toEqual(timesOf(0.5));
});

test.each([
  { by: 0.5, playbackStart: 1.5 },
  { by: 9, playbackStart: 2 },
  { by: -9, playbackStart: 0 },
])('a clip shows what was recorded $by seconds later, as far as there is any', ({ by, playbackStart }) => {
  // Four of the five seconds left in the recording are in use, which leaves one second of room
  // either way.
  const [clip] = clips(['a', 0, 3, 7, { tag: 'video', playbackStart: 1, sourceDuration: 6 }]);
  expect(slipClips([clip!], by)).toEqual([{ element: clip, start: 3, duration: 4, playbackStart }]);
});

test('one locked clip among the chosen keeps the others from being trimmed with the grabbed one', () => {
  const locked = film.map((clip) => (clip.id === 'b' ? { ...clip, timelineLocked: true as const } : clip));
  const all = new Set(['a', 'b']);
  expect(trimMembers(film, all, film[0]!)).toHaveLength(2);
  expect(trimMembers(locked, all, locked[0]!)).toEqual([locked[0]]);
});
