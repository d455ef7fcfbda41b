/*
 * Tests the line-up of cameras and recorder in two ways. One runs the whole analysis on a session
 * whose true starts and clock speeds are known, and measures the clips at both ends. The other
 * hands computed offsets to fitClock and its result to placePieces, so no media is read.
 */
import { expect, test } from 'vitest';
import { sessionDevices } from '../../../../dev/films/makeSession.ts';
import { talkSession } from '../../../../dev/films/talkSession.ts';
import { analyzeSession } from './analyzeSession.ts';
import { fitClock } from './fitClock.ts';
import { placePieces } from './placePieces.ts';

test('every camera lies within 5 ms of the truth from its first moment to its last', { timeout: 120_000 }, async () => {
  const { mics, session } = await analyzeSession(
    { folder: await talkSession() },
    { signal: new AbortController().signal, onProgress() {} },
  );
  expect(mics).toEqual([['RECORDER/TALK_Tr1.WAV', 'RECORDER/TALK_Tr2.WAV']]);
  expect(session).toMatchObject({ audio: [{ rel: 'RECORDER/TALK_LR.WAV', start: 0 }], flags: [] });
  for (const { began, name, ppm } of sessionDevices) {
    const clips = session.clips.filter(({ camera }) => camera === name);
    expect(clips[0]!.start).toBeCloseTo(began, 2);
    // The file's time at a moment is held against what the camera's clock shows then: 1000 s after
    // its start, a clock 50 ppm fast shows 1000.05.
    for (const { duration, mediaStart, start } of clips)
      for (const at of [start, start + duration])
        expect(Math.abs(mediaStart + at - start - (at - began) * (1 + ppm / 1e6))).toBeLessThan(0.005);
  }
});

/** Moments that are heard in both, every ten seconds. */
const heard = (until: number, offsetAt: (at: number) => number) =>
  Array.from({ length: until / 10 }, (_, index) => ({ at: index * 10, offset: offsetAt(index * 10) }));

test('a clock that runs fast, a jump and a chance likeness are told apart', () => {
  // Hits run from 0 to 1190 s. The one at 300 is the stray; the jump falls between 590 and 600, so
  // the second stretch starts halfway.
  const hits = heard(1200, (at) => (at === 300 ? 44 : 2 - 80e-6 * at + (at < 595 ? 0 : 1.2)));
  const clock = fitClock(hits)!;
  expect(clock).toMatchObject({ strays: 1, drift: expect.closeTo(-80e-6, 8) });
  expect(clock.stretches).toEqual([
    { from: 0, offset: expect.closeTo(2, 5) },
    { from: 595, offset: expect.closeTo(3.2, 5) },
  ]);
  const pieces = placePieces(clock, 1200);
  expect(pieces[0]).toMatchObject({ start: expect.closeTo(2, 2), mediaStart: expect.closeTo(0, 2) });
  for (const [at, { duration, mediaStart, start }] of pieces.entries()) {
    const jumped = mediaStart + duration / 2 > 595;
    const next = pieces[at + 1];
    // The one gap is at the jump; where drift alone cuts, pieces touch.
    if (next) expect(next.start - start - duration).toBeCloseTo(!jumped && next.mediaStart > 594 ? 1.2 : 0, 4);
    for (const time of [0, duration]) {
      const file = mediaStart + time;
      expect(Math.abs(start + time - file - (2 - 80e-6 * file + (jumped ? 1.2 : 0)))).toBeLessThan(0.0035);
    }
  }
});
