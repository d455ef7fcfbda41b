/*
 * Pins how the shown seconds are kept steady and how the starts of waiting exports are worked out
 * from the running one.
 */
import type { RenderEntry } from '@vantora/studio-contracts/exports/renderRecords.ts';
import { expect, test } from 'vitest';
import { estimateQueue, steadySeconds } from './timeLeft.ts';

// 44 would round to 45 but is only 4 above the 40 shown, so 40 stays; 46 is 6 above, more than the
// 5 allowed, and gives 50.
test.each([
  { why: 'a small rise is no news', seconds: 44, shown: 40, then: 40 },
  { why: 'a clear rise is shown', seconds: 46, shown: 40, then: 50 },
  { why: 'minutes stay', seconds: 170, shown: 120, then: 120 },
  { why: 'until a whole one is missing', seconds: 181, shown: 120, then: 180 },
  { why: 'it falls freely', seconds: 12, shown: 40, then: 15 },
])('$why', ({ seconds, shown, then }) => {
  expect(steadySeconds(seconds, shown)).toBe(then);
});

const entry = (more: Partial<RenderEntry>): RenderEntry => ({
  jobId: 'a',
  projectPath: '/film',
  label: 'MP4',
  settings: { preset: 'standard', format: 'mp4', fps: 30, prores: 'default', crf: null },
  cloud: false,
  queued: true,
  stage: '',
  stageSince: 0,
  progress: 0,
  startedAt: 0,
  frameWeight: 1,
  ...more,
});

// Half of 100 frames in 10 s makes 0.2 s a frame, so b starts at 20 s. Its 100 frames of weight 4
// take 80 s, so c starts at 100 s. The frames of c are unknown, which leaves d and the end untold.
test('each waiting export starts when the one before it is done, by its frames and their size', () => {
  const running = entry({ queued: false, progress: 50, frames: 100 });
  const line = [
    running,
    entry({ jobId: 'b', frames: 100, frameWeight: 4 }),
    entry({ jobId: 'c' }),
    entry({ jobId: 'd' }),
  ];
  expect(estimateQueue(line, 10_000)).toEqual({ left: 10_000, startsAt: { b: 20_000, c: 100_000 }, doneAt: null });
  expect(estimateQueue([{ ...running, cloud: true }, line[1]!], 10_000).left).toBeNull();
});
