/*
 * Checks the arithmetic behind the usage page: charges grouped by local day, kind and member, the
 * scale of the chart, and the change against an earlier period. The cases sit at the edges, such
 * as a change of the clocks, two equal names, and rounding that ends at zero.
 */
import type { UsageCharge } from '@vantora/studio-contracts/account/usage.ts';
import { expect, test } from 'vitest';
import { addCharges, chartTop, daysBetween, emptySums } from './usageSums.ts';
import { changeWords } from './usageWords.ts';

test('days are those of the person, and none is left out', () => {
  const charge = (created_at: string, credits: number, family = 'video') =>
    ({ id: created_at, created_at, credits, family }) as UsageCharge;
  const zone = 'Pacific/Auckland';
  // The evening of one day in London is the morning of the next in Auckland, over the change of the clocks too.
  const sums = addCharges(
    addCharges(emptySums(), [charge('2026-04-04T20:00:00Z', 5)], zone),
    [charge('2026-04-05T10:00:00Z', 7, 'agent'), charge('2026-04-05T20:00:00Z', 1)],
    zone,
  );
  // 20:00 UTC on the 4th and 10:00 UTC on the 5th are 08:00 and 22:00 on the 5th in Auckland, so 5
  // and 7 make 12, though they were added in two calls.
  expect([...sums.days].map(([day, { credits }]) => [day, credits])).toEqual([
    ['2026-04-05', 12],
    ['2026-04-06', 1],
  ]);
  expect([sums.credits, sums.families.get('video')?.count]).toEqual([13, 2]);
  expect(daysBetween('2026-04-03T20:00:00Z', '2026-04-05T20:00:00Z', zone)).toEqual([
    '2026-04-04',
    '2026-04-05',
    '2026-04-06',
  ]);
});

test('two members of one name are two', () => {
  const charge = (id: string) =>
    ({
      created_at: '2026-04-04T20:00:00Z',
      credits: 1,
      family: 'video',
      actor: { id, display_name: 'Kim' },
    }) as UsageCharge;
  const { members } = addCharges(emptySums(), [charge('a'), charge('b'), charge('a')], 'UTC');
  expect([...members.values()].map(({ credits, name }) => [name, credits])).toEqual([
    ['Kim', 2],
    ['Kim', 1],
  ]);
});

test.each([
  { most: 0, top: 3 },
  { most: 3, top: 3 },
  { most: 4, top: 6 },
  { most: 4200, top: 6000 },
  { most: 29_999, top: 30_000 },
])('a chart whose highest day has $most credits ends at $top', ({ most, top }) => {
  // For 4200 a third is 1400, the next even step is 2000, and three of those make 6000. For 29,999
  // even a step of 5000 is too small, so it becomes 10,000.
  expect(chartTop(most)).toBe(top);
});

test.each([
  { now: 5, was: 0, says: undefined },
  { now: 1000, was: 1001, says: '0%' },
  { now: 3, was: 2, says: '+50%' },
  { now: 0, was: 2, says: '\u2212100%' },
])('$now credits after $was', ({ now, says, was }) => {
  expect(changeWords(now, was)).toBe(says);
});
