/*
 * Tests how long a banner keeps its turn, by moving a fake clock. start makes the turns and shows
 * a banner at once; changesAfter moves the clock until next has been called. The table compares
 * that moment with what the two limits in turns.ts give, and the last test follows the line that
 * fills.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTurns, GRACE_MS, MINIMUM_MS } from './turns.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start({ count = 3 } = {}) {
  const [next, fill] = [vi.fn<() => void>(), vi.fn<(share: number, ms: number) => void>()];
  const turns = createTurns({ turnsByItself: () => count > 1, next, fill, pause: () => {} });
  turns.shown();
  return { turns, next, fill };
}
type Start = ReturnType<typeof start>;

/** Seconds after which the banner has changed, looked at every half second; nothing within two minutes. */
function changesAfter({ next }: Start) {
  // Looks before it moves the clock, so a change already made gives 0.
  for (let half = 0; half <= 240; half++) {
    if (next.mock.calls.length > 0) return half / 2;
    vi.advanceTimersByTime(500);
  }
  return undefined;
}

test.each([
  { why: 'a banner that says nothing', does: () => {}, after: GRACE_MS },
  { why: 'one that is over at once is seen all the same', does: ({ turns }: Start) => turns.done(), after: MINIMUM_MS },
  {
    why: 'time under the keyboard’s focus does not count',
    // Two seconds pass before the hold, and the 60 held ones shift the start, so 6 of the 8 are
    // left.
    does({ turns }: Start) {
      turns.done();
      vi.advanceTimersByTime(2_000);
      turns.hold({ focus: true });
      vi.advanceTimersByTime(60_000);
      turns.hold({ focus: false });
    },
    after: MINIMUM_MS - 2_000,
  },
  {
    why: 'the pointer only puts the change off',
    // The minimum runs out under the pointer, so the change is owed and comes at once when the
    // pointer leaves.
    does({ turns }: Start) {
      turns.hold({ pointer: true });
      turns.done();
      vi.advanceTimersByTime(60_000);
      turns.hold({ pointer: false });
    },
    after: 0,
  },
  {
    why: 'a banner that has long to go keeps its turn, then falls silent',
    does: ({ turns }: Start) => turns.progress(0, 30_000),
    after: 30_000 + GRACE_MS,
  },
])('$why', ({ after, does }) => {
  const started = start();
  does(started);
  expect(changesAfter(started)).toBe(after / 1000);
});

test('one alone never turns', () => {
  const started = start({ count: 1 });
  started.turns.done();
  expect(changesAfter(started)).toBeUndefined();
});

test('the line follows the banner, but never ends before the banner may', () => {
  const { fill, turns } = start();
  vi.advanceTimersByTime(2_000);
  turns.progress(1, 0);
  // After 2 of 8 seconds a quarter is filled, and the rest takes the other 6, though the banner
  // says it is over.
  expect(fill).toHaveBeenLastCalledWith(2_000 / MINIMUM_MS, MINIMUM_MS - 2_000);
  turns.progress(0.25, 20_000);
  expect(fill).toHaveBeenLastCalledWith(0.25, 20_000);
  turns.progress(0.5, 0);
  expect(fill).toHaveBeenLastCalledWith(0.5, 0);
});
