/*
 * Checks findLoudRuns with six half-second bins, at a raised gain, at full volume and on a later
 * part of the sound.
 */
import { expect, test } from 'vitest';
import { findLoudRuns } from './loudRuns.ts';

const levels = { binSeconds: 0.5, bins: [0.2, 0.9, 0.95, 0.1, 0.8, 0.1] };

test('only what the volume lifts over full scale is too loud, as stretches of the clip', () => {
  // Times 1.2 only 0.9 and 0.95 pass full scale (1.08, 1.14); 0.8 gives 0.96. Their bins join into
  // 0.5 to 1.5 s of 3.
  const { runs, peak } = findLoudRuns(levels, { from: 0, seconds: 3 }, 1.2);
  expect(runs).toEqual([{ from: 1 / 6, to: 0.5 }]);
  expect(peak).toBeCloseTo(1.14, 2);
  expect(findLoudRuns(levels, { from: 0, seconds: 3 }, 1)).toEqual({ runs: [], peak: null });
  expect(findLoudRuns(levels, { from: 1, seconds: 1 }, 1.2).runs).toEqual([{ from: 0, to: 0.5 }]);
});
