/*
 * Runs the capture with fake pages, the first of which crashes at frame 1. Whether the page opened
 * in its place survives that frame decides between a full list of written frames and an error.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { captureFrames } from './captureFrames.ts';
import type { FramePage } from './framePage.ts';

/** A page with two hands, which crashes over that frame once its other hand has nothing left to do. */
function openFramePage(crashesAt?: number): FramePage {
  let hasStopped = false;
  return {
    framesInHand: 2,
    // The crash hands frame 1 back, which wakes the idle hand of the same page, and that hand
    // takes it. This answer lets it return the frame without a second crash being counted.
    hasStopped: () => hasStopped,
    async capture(frame) {
      if (frame === crashesAt && !hasStopped) hasStopped = await nextTurn(true);
      if (hasStopped) throw new Error('The page has crashed.');
      return { bytes: Uint8Array.of(frame), holders: 1 };
    },
    scriptFailures: async () => [],
    async close() {},
  };
}

test.each([
  { why: 'a page that has crashed is not given its frame again', nextCrashesAt: undefined, ends: '0,1,2' },
  { why: 'a frame that stops two pages ends the render', nextCrashesAt: 1, ends: 'stopped the browser twice at 1.0 s' },
])('$why', async ({ nextCrashesAt, ends }) => {
  const written: number[] = [];
  const capturing = captureFrames({
    frames: 3,
    rate: { num: 1, den: 1 },
    framePages: [openFramePage(1)],
    openFramePage: async () => openFramePage(nextCrashesAt),
    openMs: 1,
    firstFramePages: 1,
    mostFramePages: 1,
    inOrder: false,
    write: async (_frame, { bytes }) => void written.push(...bytes),
    signal: new AbortController().signal,
  });
  // An error becomes its text, so one check serves both outcomes.
  expect(await capturing.then(() => written.join(), String)).toContain(ends);
});
