/*
 * Runs the paging of charges as a plain chain of states and events, with no service and no React.
 * The table checks where a run of pages ends: idle, capped at a thousand, or still reading behind
 * an empty page. The last test checks that a retry after a failure leads back to an equal reading
 * state.
 */
import type { UsageCharge, UsagePage } from '@vantora/studio-contracts/account/usage.ts';
import { expect, test } from 'vitest';
import { type ChargePages, firstPages, nextPages } from './chargePages.ts';

const page = (count: number, next: string | null, as_of = 'now'): UsagePage => ({
  ...{ as_of, scope: 'personal', window: { start: '', end: null }, next_cursor: next },
  items: Array.from({ length: count }, () => ({}) as UsageCharge),
});
/**
 * Starts at `firstPages`, which is already reading. Once a page has left the state idle, 'more'
 * must come before the next one, because `nextPages` ignores a page that arrives while nothing is
 * being read.
 */
const read = (...pages: UsagePage[]) =>
  pages.reduce((state: ChargePages, one) => {
    const reading = state.at === 'idle' ? nextPages(state, { type: 'more' }) : state;
    return nextPages(reading, { type: 'page', page: one });
  }, firstPages);

test.each([
  { why: 'all there are, a thousand of them', pages: [page(1000, null)], now: { at: 'idle', capped: false } },
  { why: 'a thousand, and there are more', pages: [page(1000, 'x')], now: { at: 'idle', capped: true } },
  { why: 'more than a thousand', pages: [page(600, 'x'), page(600, null)], now: { at: 'idle', capped: true } },
  { why: 'an empty page with others behind it', pages: [page(0, 'x')], now: { at: 'reading', cursor: 'x' } },
  { why: 'nothing at all', pages: [page(0, null)], now: { at: 'idle', next: null, items: [] } },
  {
    why: 'later pages keep the first one’s moment',
    pages: [page(1, 'x'), page(1, null, 'later')],
    now: { head: { as_of: 'now' } },
  },
])('$why', ({ now, pages }) => {
  const state = read(...pages);
  expect(state).toMatchObject(now);
  expect(state.items.length).toBeLessThanOrEqual(1000);
  // At the cap 'more' gives back the very same object, so nothing that depends on the state runs
  // again.
  if (state.at === 'idle' && state.capped) expect(nextPages(state, { type: 'more' })).toBe(state);
});

test('a failure keeps what was read, and goes on from there', () => {
  const reading = nextPages(read(page(2, 'x')), { type: 'more' });
  const failed = nextPages(reading, { type: 'failed', message: 'Offline.' });
  expect(failed).toMatchObject({ at: 'failed', items: [{}, {}] });
  expect(nextPages(failed, { type: 'retry' })).toEqual(reading);
});
