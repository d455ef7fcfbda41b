/*
 * Checks the GIF reader and its in-place rewriting on a small file that ffmpeg makes, and repeat
 * counts on hand-built bytes. The first test changes one shared array, so its steps depend on
 * their order.
 */
import { findTool } from '@vantora/ffmpeg/findTool.ts';
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import {
  clearGifFramesBeforeNext,
  gifClearsAfterLeavingFrameInPlace,
  parseAnimatedGifMetadata,
  readApplicationExtension,
} from './animatedGif.ts';

/**
 * Five pictures a second for 0.6 seconds give three frames; "-" sends the file to stdout, which
 * the call returns.
 */
const makeGif = (...options: string[]) =>
  new Uint8Array(
    execFileSync(findTool('ffmpeg'), [
      ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=32x32:r=5:d=0.6', ...options, '-f', 'gif', '-'],
    ]),
  );

test('a GIF of three frames is read, and its frames are cleared one by one', () => {
  const gif = makeGif('-loop', '7');
  const { frames, loopCount } = parseAnimatedGifMetadata(gif)!;
  expect([frames.length, loopCount]).toEqual([3, 7]);
  expect(gifClearsAfterLeavingFrameInPlace(gif)).toBe(false);
  // 2 << 2 is 8, the value of CLEAR, so a cleared frame now follows the first, which is left in
  // place.
  gif[frames[1]!.control!] = 2 << 2;
  expect(gifClearsAfterLeavingFrameInPlace(gif)).toBe(true);
  expect(clearGifFramesBeforeNext(gif)).toBe(true);
  // The offsets read earlier still hold, since clearing overwrites bytes and never moves them.
  expect(frames.map(({ control }) => (gif[control!]! >> 2) & 7)).toEqual([2, 2, 2]);
  expect(parseAnimatedGifMetadata(gif.subarray(0, gif.length - 20))).toBeNull();
  expect(clearGifFramesBeforeNext(new Uint8Array(9))).toBe(false);
});

const extension = (name: string, ...block: number[]) =>
  Uint8Array.from([name.length, ...new TextEncoder().encode(name), block.length, ...block, 0]);

// The low byte comes first: 2 + 1 * 256 = 258. A block under three bytes, or another name, gives
// null, while 0 means for ever.
test.each([
  [extension('NETSCAPE2.0', 1, 0, 0), 0],
  [extension('ANIMEXTS1.0', 1, 2, 1), 258],
  [extension('NETSCAPE2.0', 1, 5), null],
  [extension('ICCRGBG1012', 1, 2, 1), null],
])('how often a GIF repeats: %#', (bytes, loopCount) => {
  expect(readApplicationExtension(bytes, 0)).toEqual({ nextOffset: bytes.length, loopCount });
  // Without the closing zero block the extension counts as cut off.
  expect(readApplicationExtension(bytes.subarray(0, -1), 0)).toBeNull();
});
