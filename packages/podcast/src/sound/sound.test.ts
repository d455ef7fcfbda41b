/*
 * Tests the search for laughs, the naming of microphones, the turns of speakers and the solo
 * passages on small made-up levels and file names. No audio is read: the levels are computed, so
 * each expected number can be worked out by hand.
 */
import type { SessionAnalysis } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { expect, test } from 'vitest';
import { findLaughs, laughHop } from './findLaughs.ts';
import { micNames } from './micSets.ts';
import { soloPassage } from './soloPassage.ts';
import { turnsOf } from './speakerTurns.ts';

/**
 * The gap from 3 to 6 is the only silence, since speech begins at 0 and goes on to the end at 9.
 */
const words = [
  { start: 0, end: 3 },
  { start: 6, end: 9 },
];
/** Speech, then `sound` from 3 to 6, told by seconds since it began. */
const heard = (sound: (at: number) => number) =>
  Float32Array.from({ length: 9 / laughHop }, (_, index) => {
    // Speech is at -5, which makes it the usual level. A burst must then reach -5 - 2.3 = -7.3 to
    // count.
    const at = index * laughHop;
    return at >= 3 && at < 6 ? sound(at - 3) : -5;
  });

test.each([
  {
    why: 'even bursts between words',
    // Five bursts a second, each 0.1 long, at -6 and so above -7.3. Their distance of 0.2 lies
    // between 0.12 and 0.34, and there are more than the four needed.
    sound: (at: number) => (at > 0.5 && at < 2 && (at * 5) % 1 < 0.5 ? -6 : -12),
    laughs: 1,
  },
  { why: 'a quiet room', sound: () => -14, laughs: 0 },
  { why: 'applause, or an engine', sound: (at: number) => -6 + Math.sin(at * 300) * 0.2, laughs: 0 },
  {
    why: 'knocks on the table',
    // The knocks are 0.5, 0.15 and 0.95 apart. Only the middle distance fits a laugh, so no run
    // gets beyond two bursts.
    sound: (at: number) => ([0.4, 0.9, 1.05, 2].some((knock) => Math.abs(at - knock) < 0.03) ? -5 : -12),
    laughs: 0,
  },
])('$why: $laughs laughs', ({ laughs, sound }) => {
  const found = findLaughs(heard(sound), words);
  expect(found).toHaveLength(laughs);
  // A span reaches 0.12 beyond its first and last burst, and must still stay inside the gap.
  for (const { end, start } of found) expect(start > 3 && end < 5.5 && end - start > 1).toBe(true);
});

const mics = (...rels: string[]): SessionAnalysis => ({
  ...{ cameras: [], takes: [], mics: [rels] },
  session: { duration: 1, clips: [], audio: [], flags: [] },
});
// Names that differ only in case can't tell people apart, so both get numbers. A lone microphone
// makes no set and has no name, and of ten tracks only eight get a seat.
test.each([
  { rels: ['S_Anna.wav', 'S_anna.wav'], names: ['Mic 1', 'Mic 2'] },
  { rels: ['S_Anna.wav', 'Show_Tr3.wav'], names: ['Anna', 'Mic 2'] },
  { rels: ['S_Anna.wav'], names: [] },
  {
    rels: Array.from({ length: 10 }, (_, at) => `S_Tr${at + 1}.wav`),
    names: Array.from({ length: 8 }, (_, at) => `Mic ${at + 1}`),
  },
])('$rels are $names', ({ names, rels }) => {
  expect(micNames(mics(...rels))).toEqual(names);
});

/** Ten levels a second: `loud` while the first speaks, from 0 to 5, and from 8 on. */
const first = (loud: number) => Array.from({ length: 120 }, (_, at) => (at < 50 || at >= 80 ? loud : -50));

test('whoever leads has the turn, short silences are part of it, and a microphone is heard alone where it can be', () => {
  // In the first three frames the second microphone is only 1 dB below the first. That is less
  // than the lead of 3, so the first turn begins at 100.3 and not at 100.
  const second = Array.from({ length: 120 }, (_, at) => (at >= 50 && at < 80 ? -20 : at < 3 ? -21 : -50));
  const tracks = [first(-20), second].map((levels, seat) => ({ seat, start: 100, hop: 0.1, levels }));
  expect(turnsOf(tracks)).toEqual([
    { seat: 0, start: 100.3, end: 105 },
    { seat: 1, start: 105, end: 108 },
    { seat: 0, start: 108, end: 112 },
  ]);
  // The window from 0 still has those three louder frames in it. From 0.5 on the others are at -50
  // throughout, and of equally good windows the earliest wins.
  expect(soloPassage([first(-20), second], 0)).toMatchObject({ start: 0.5, own: expect.closeTo(-20) });
  // A distance of 7 dB misses the first demand of 10 but meets the second of 6; the 4 dB below
  // meet neither.
  expect(soloPassage([first(-20), first(-27)], 0)).toMatchObject({ others: expect.closeTo(-27) });
  expect(soloPassage([first(-20), first(-24)], 0)).toBeNull();
});
