/*
 * Feeds readings to a step-down one by one, passing each answered level into the next call, and
 * compares the levels taken.
 */
import { expect, test } from 'vitest';
import { createStepDown } from './previewQuality.ts';

const choppy = (fps: number) => ({ fps, choppy: true });
const smooth = { fps: 60, choppy: false };
// In the last case 10 leads to 0.5; the next 10 is below 11, a tenth more, so 1 returns and the 9s
// change nothing.
test.each([
  { why: 'one bad stretch is no reason', readings: [choppy(10), smooth, choppy(10)], levels: [] },
  { why: 'it goes on while it helps', readings: [10, 10, 15, 15].map(choppy), levels: [0.5, 0.25] },
  { why: 'a step in vain is taken back for good', readings: [10, 10, 10, 10, 9, 9].map(choppy), levels: [0.5, 1] },
])('a film that does not play smoothly: $why', ({ readings, levels }) => {
  const stepDown = createStepDown();
  let level: 1 | 0.5 | 0.25 = 1;
  const taken = readings.flatMap((reading) => {
    const next = stepDown(reading, level);
    level = next ?? level;
    // An empty array vanishes in `flatMap`, so only real steps are listed.
    return next ?? [];
  });
  expect(taken).toEqual(levels);
});
