/*
 * Pins how a wish for a long clip becomes pieces or an answer that says what to ask for instead,
 * and which wishes are made in pieces at all. Lengths in the rows follow from two numbers in the
 * planner: a silent piece before the last gets 2 s more, and each seam takes 1.2 s away.
 */
import { expect, test } from 'vitest';
import { type ClipSegment, isChained, planClip } from './clipChain.ts';

/**
 * Without audio, so these segments are subject to the padding and to the check against the total.
 */
const silent = (...lengths: number[]): ClipSegment[] =>
  lengths.map((duration, at) => ({ prompt: `Beat ${at + 1}`, duration }));
const photo = ['assets/ada.jpg'];

// For 13, 13, 13 with a total of 40, the pieces are 15, 15, 13: 43 less two seams is 40.6, cut to
// 40. Segments of 10, 10, 10 fail since 40 s splits into three of 13. Where a segment has audio,
// the total of 30 is not applied: 9 + 6 - 1.2 = 13.8.
test.each<{ why: string; wish: Parameters<typeof planClip>[0]; pieces?: number[]; seconds?: number; answer?: string }>([
  { why: 'one piece is one take', wish: { segments: silent(8) }, pieces: [8], seconds: 8 },
  {
    why: 'one prompt is no story for three pieces',
    wish: { prompt: 'She says "Come in".', duration: 40 },
    answer:
      'as 3 pieces.*nothing was paid for.*duration 40 and segments.*1: 13 s, 2: 13 s, 3: 13 s\\. Each.*spoken line a segment',
  },
  {
    why: 'the split that was told makes the clip, and the cut at its end takes less than a second',
    wish: { segments: silent(13, 13, 13), duration: 40 },
    pieces: [15, 15, 13],
    seconds: 40,
  },
  {
    why: 'another split would lose its last beat',
    wish: { segments: silent(10, 10, 10), duration: 40 },
    answer: "don't make 40 s; nothing.*3 segments of 13 s, 13 s, 13 s,",
  },
  {
    why: 'without a total they stand as they are',
    wish: { segments: silent(10, 10) },
    pieces: [12, 10],
    seconds: 20.8,
  },
  {
    why: 'what is spoken keeps its length',
    wish: { references: photo, segments: [{ ...silent(9)[0]!, audio: 'a.wav' }, ...silent(6)], duration: 30 },
    pieces: [9, 6],
    seconds: 13.8,
  },
  { why: 'nobody is there to speak', wish: { segments: [{ ...silent(9)[0]!, audio: 'a.wav' }] }, answer: 'photo' },
  { why: 'up to a second over is cut', wish: { segments: silent(12, 12, 12, 11, 11) }, seconds: 60 },
  {
    why: 'more is refused',
    wish: { segments: silent(12, 12, 12, 12, 12) },
    answer: 'about 63 s; one clip is at most 60',
  },
  { why: 'a silent one needs room for the seam', wish: { segments: silent(14, 5) }, answer: 'at most 13' },
  {
    why: 'a clip is continued by one take',
    wish: { prompt: 'On', duration: 15, continue_from: 'a.mp4' },
    pieces: [15],
  },
  { why: 'or by several', wish: { prompt: 'On', duration: 16, continue_from: 'a.mp4' }, answer: '1: 8 s, 2: 8 s' },
  { why: 'longer than any', wish: { prompt: 'On', duration: 61 }, answer: '5 to 60 whole seconds' },
  { why: 'nothing is said', wish: { duration: 40 }, answer: 'Give a prompt, or segments' },
])('$why', ({ answer, pieces, seconds, wish }) => {
  const plan = planClip(wish);
  // The answer is a pattern whose `.*` may cross line breaks, and toEqual also fails if pieces
  // come along with it.
  if (answer) return expect(plan).toEqual({ answer: expect.stringMatching(new RegExp(answer, 's')) });
  // A refusal that no row foresaw fails with the planner's own words as its message.
  if ('answer' in plan) expect.unreachable(plan.answer);
  if (pieces) expect(plan.pieces.map(({ duration }) => duration)).toEqual(pieces);
  // Seams of 1.2 s make fractions that need not be exact in floating point.
  if (seconds) expect(plan.seconds).toBeCloseTo(seconds);
});

// A reference or a disabled enhancement lowers the longest take to 15 s, so 20 s then needs pieces
// while 30 s without either does not. Continuing a clip counts as chained at whatever length.
test.each([
  [{ duration: 30 }, false],
  [{ duration: 20, references: photo }, true],
  [{ duration: 20, prompt_enhancement: 'disabled' }, true],
  [{ duration: 20, model: 'seedance-2.5' as const }, false],
  [{ continue_from: 'a.mp4' }, true],
])('%o in pieces: %s', (wish, isLong) => {
  expect(isChained(wish)).toBe(isLong);
});
