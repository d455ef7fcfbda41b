/*
 * Runs the real decoder and pool over invented videos, recording which files are opened and which
 * times are read. That shows what came from the cache and what was refused before any work.
 */
import { expect, test } from 'vitest';
import { createPausedVideoDecoder } from './pausedVideoDecoder.ts';
import { createVideoPool } from './videoPool.ts';

/** Files of ten frames a second; two of their frames fill the budget. */
function bench() {
  const [opened, read] = [[] as string[], [] as number[]];
  const decoder = createPausedVideoDecoder(
    createVideoPool(async (address) => {
      opened.push(address);
      if (address === 'broken') throw new Error('Preview video unavailable');
      // One frame takes 3840 × 2160 × 4 = 33,177,600 bytes: two fit into the 64 MiB budget of
      // 67,108,864, a third does not.
      const size = { width: 3840, height: 2160 };
      const pictureAt = async (time: number) => {
        read.push(time);
        // 0.51 and 0.59 both fall into the frame from 0.5 to 0.6.
        return { image: { ...size, close() {} }, timestamp: Math.floor(time * 10) / 10, duration: 0.1 };
      };
      return { ...size, pictureAt, close() {} };
    }),
  );
  const decode = (...requests: [string, number][]) =>
    decoder.decode(
      requests.map(([source, time]) => ({ source, time })),
      new AbortController().signal,
    );
  return { decoder, decode, opened, read };
}

test('two moments of one frame are decoded once, and frames in use are never given up for new ones', async () => {
  const { decoder, decode, read } = bench();
  const [one, same] = await decode(['a', 0.51], ['a', 0.59]);
  expect([one!.image === same!.image, read]).toEqual([true, [0.51]]);
  const [second] = await decode(['a', 1]);
  // Both frames in the cache are still pinned, so nothing can be evicted for a third.
  await expect(decode(['a', 2])).rejects.toThrow('Preview frame budget reached');
  // Unpinned, the frame at 1 can make way for the one at 2.
  second!.release();
  await expect(decode(['a', 2])).resolves.toHaveLength(1);
  decoder.dispose();
  await expect(decode(['a', 2])).rejects.toThrow('Preview disposed');
});

test('too many files decode nothing, and one that does not open rests', async () => {
  const { decoder, decode, opened } = bench();
  await expect(decode(...['a', 'b', 'c', 'd', 'e'].map((name): [string, number] => [name, 0]))).rejects.toThrow(
    'budget reached',
  );
  await expect(decode(['broken', 0])).rejects.toThrow('Preview video unavailable');
  await expect(decode(['broken', 0])).rejects.toThrow('Preview decoder cooling down');
  // The five files were refused before any was opened, and the second try at the broken one did
  // not open it again.
  expect(opened).toEqual(['broken']);
  decoder.dispose();
});
