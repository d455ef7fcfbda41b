/*
 * Feeds log lines to the usage limits and checks what they read back, with a clock that the test
 * moves by hand.
 */
import { expect, test } from 'vitest';

import { createUsageLimits } from './usageLimits.ts';

const at = 1_800_000_000;

test('reports add up, a reached limit is told until it ends, and ended windows go', () => {
  let now = at * 1000;
  const limits = createUsageLimits(() => now);
  const tell = (info: object) =>
    limits.hear('claude', JSON.stringify({ type: 'rate_limit_event', rate_limit_info: info }));
  tell({ rateLimitType: 'seven_day', utilization: 0.25, resetsAt: at + 9000 });
  tell({ status: 'rejected', rateLimitType: 'five_hour', utilization: 1, resetsAt: at + 60 });
  // It contains the marker but does not parse, so the earlier reports must survive it.
  limits.hear('claude', 'no JSON, but "rate_limit_event"');
  expect(limits.read().claude).toEqual({
    windows: [
      { label: 'Weekly', usedPercent: 25, resetsAt: (at + 9000) * 1000 },
      { label: '5-hour', usedPercent: 100, resetsAt: (at + 60) * 1000 },
    ],
    hitResetsAt: (at + 60) * 1000,
    hitWindow: '5-hour',
  });
  // 61 seconds pass the end of the 5-hour window at 60, but not the weekly one at 9000; the
  // reached limit goes with its window.
  now += 61_000;
  expect(limits.read().claude).toEqual({ windows: [expect.objectContaining({ label: 'Weekly' })] });

  const codex = (more: object) =>
    limits.hear(
      'codex',
      JSON.stringify({ msg: { rate_limits: { primary: { used_percent: 100, resets_at: at + 99 }, ...more } } }),
    );
  // Another service's limit must leave no entry at all, even at 100 percent.
  codex({ limit_id: 'other' });
  expect(limits.read().codex).toBeUndefined();
  codex({ rate_limit_reached_type: 'primary' });
  expect(limits.read().codex?.hitResetsAt).toBe((at + 99) * 1000);
});
