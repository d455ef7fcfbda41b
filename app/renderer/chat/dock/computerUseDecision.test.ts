/*
 * Runs computerUseDecision against a table of cases. Each row overrides a few facts of one default
 * case, which by itself gives 'resend', and names the answer that must come out.
 */
import { expect, test } from 'vitest';
import { computerUseDecision } from './computerUseDecision.ts';

const minutes = 60_000;

test.each([
  { why: 'one permission is missing', screen: false, is: 'off' },
  { why: 'its card was closed', screen: false, seen: { skipped: true }, is: undefined },
  { why: 'granted while it works', run: { status: 'running' }, is: 'working' },
  { why: 'granted soon after it was refused', is: 'resend' },
  { why: 'granted too late', run: { endedAt: -11 * minutes }, is: undefined },
  { why: 'it was refused nothing', run: { computerRefusals: 0 }, is: undefined },
  { why: 'it went again already', seen: { resent: true }, is: undefined },
  { why: 'never seen without them', seen: { offWhileWorking: undefined }, is: undefined },
  { why: 'another program asked for it', run: { kind: 'mcp' }, is: 'manual' },
] as const)('$why', ({ is, run, screen = true, seen }) => {
  // Now is 0, so times before it are negative: an end at -1 minute lies within the ten minutes,
  // while -11 minutes makes 660,000 ms, more than 600,000. The row is spread last so that its
  // values win.
  const job = { status: 'done', kind: 'run', endedAt: -minutes, computerRefusals: 2, ...run } as const;
  expect(computerUseDecision(job, { accessibility: true, screen }, { offWhileWorking: true, ...seen }, 0)).toBe(is);
});
