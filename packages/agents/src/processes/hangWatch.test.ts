/*
 * Checks when the watch reports a hang, and as which kind, by playing steps of silence on a fake
 * clock. Each step sets what the agent is busy with, may report a sign of life, and then lets its
 * minutes pass.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { type Busy, watchForHang } from './hangWatch.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const minutes = (count: number) => vi.advanceTimersByTime(count * 60_000);

// The limits are met exactly: 9.5 minutes after a word plus 0.5 more make 10, which is 'hung',
// while 9 and 9 with a word between never add up.
test.each([
  { why: 'a start without a word', speaksAtOnce: true, steps: [['quiet', 3]], ends: 'silent' },
  { why: 'an agent that speaks only at its end', speaksAtOnce: false, steps: [['quiet', 9.5]], ends: undefined },
  {
    why: 'work that has come to a halt',
    speaksAtOnce: true,
    steps: [
      ['heard', 9.5],
      ['quiet', 0.5],
    ],
    ends: 'hung',
  },
  {
    why: 'a word now and then',
    speaksAtOnce: true,
    steps: [
      ['heard', 9],
      ['heard', 9],
    ],
    ends: undefined,
  },
  {
    why: 'a long call',
    speaksAtOnce: true,
    steps: [
      ['heard', 0],
      ['calling', 29],
    ],
    ends: undefined,
  },
  {
    why: 'the person’s answer, after an hour',
    speaksAtOnce: true,
    steps: [
      ['heard', 9],
      ['waiting', 60],
    ],
    ends: undefined,
  },
] as const)('$why: $ends', ({ ends, speaksAtOnce, steps }) => {
  let busy: Busy;
  let ended: string | undefined;
  const watch = watchForHang({ busy: () => busy, speaksAtOnce, onHang: (how) => (ended = how) });
  for (const [what, count] of steps) {
    // Set before the clock moves, because the watch asks for `busy` at its ticks.
    busy = what === 'waiting' || what === 'calling' ? what : undefined;
    if (what === 'heard') watch.heard();
    minutes(count);
  }
  watch.stop();
  expect(ended).toBe(ends);
});
