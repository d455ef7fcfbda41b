/*
 * Checks the time estimate and the choice of a free name.
 */
import { expect, test } from 'vitest';
import { freeName } from './freeName.ts';
import { estimateStyle } from './styleEstimate.ts';

test('a stage of a style that overruns waits just before its end', () => {
  // 95 of the 100 s count, so work is 105 of 200, with the unplanned third stage taken as 90; the
  // 95 left times 1.15 make about 2 min.
  const progress = { stage: 'taste', plan: { prep: 10, taste: 100 }, done: 10, current: 100, since: 0 } as const;
  expect(estimateStyle(progress, 999_000)).toMatchObject({
    fills: [1, 0.95, 0, 0],
    percent: 52.5,
    time: 'About 2 min left',
  });
});

test('who keeps both gets a name that nobody has', () => {
  expect(freeName('Ferry', ['ferry', 'Ferry 2', 'Boat'])).toBe('Ferry 3');
  expect(freeName('Ferry 2', ['Ferry 2'])).toBe('Ferry 3');
});
