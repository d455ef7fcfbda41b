/*
 * Checks the order in which the rules of a canary decision apply, how evenly its buckets fall, and
 * the due days and forced values. Each row of the table changes a few fields of one usual input.
 */
import { expect, test } from 'vitest';
import {
  canaryBucket,
  evaluateCanary,
  canaryEnvVar,
  findCanary,
  overdueCanaries,
  parseCanaryOverride,
  type Canary,
} from './canaries.ts';

const usual = { feature: 'lanes', percentage: 50, exclude: false, unitId: 'a' };
// Percentages are truncated and clamped first: 0.9 counts as 0, and 150 as 100, which is settled
// before the exclusion or the blank id is looked at.
test.each([
  [{ percentage: 100, override: false }, false, 'forced_off'],
  [{ percentage: 150, exclude: true, unitId: '' }, true, 'in_cohort'],
  [{ percentage: 0.9 }, false, 'out_of_cohort'],
  [{ exclude: true }, false, 'excluded'],
  [{ unitId: '  ' }, false, 'no_unit_id'],
])('%j: %s, %s', (given, enabled, reason) => {
  // None of these rows gets as far as a bucket; one in the result would fail toEqual.
  expect(evaluateCanary({ ...usual, ...given })).toEqual({ enabled, reason });
});

test('a tenth of all is a tenth of all, and another one for each feature', () => {
  const units = Array.from({ length: 5_000 }, (_, at) => `install-${at}`);
  const chosen = (feature: string) => units.filter((unit) => canaryBucket(feature, unit) < 10);
  expect(Math.abs(chosen('lanes').length - 500)).toBeLessThan(75);
  // Were the bucket to ignore the feature, about 500 units would be in both tenths instead of
  // about 50.
  const both = chosen('lanes').filter((unit) => canaryBucket('beats', unit) < 10);
  expect(both.length).toBeLessThan(100);
});

test('a canary is overdue after its day, and can be forced', () => {
  const list: Canary[] = [{ name: 'new-player', percentage: 5, until: '2026-03-01' }];
  // Days are compared as UTC text, so 23:00Z on the last day is still in time.
  expect(overdueCanaries(new Date('2026-03-01T23:00Z'), list)).toEqual([]);
  expect(overdueCanaries(new Date('2026-03-02T00:00Z'), list)).toEqual([findCanary('new-player', list)]);
  expect(canaryEnvVar('new-player')).toBe('VANTORA_CANARY_NEW_PLAYER');
  expect([' ON ', '0', 'perhaps', undefined].map(parseCanaryOverride)).toEqual([true, false, undefined, undefined]);
});
