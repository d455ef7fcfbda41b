/*
 * Pins the exact sentences for films that the cloud turns down and for files that stay behind.
 * Rows with two problems at once also fix which of them is told.
 */
import type { CloudUpload } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { expect, test } from 'vitest';
import { cloudBlock, leftOutWords } from './cloudWords.ts';

/**
 * The size is over the limit while `tooBig` is false: the flag decides, and the two sizes only
 * fill the sentence.
 */
const upload: CloudUpload = { leftOut: [], missing: [], tooBig: false, sizeBytes: 612e6, limitBytes: 500e6 };

// 1920 by 1090 is about 1.76 to 1, close enough to 16:9 to pass.
test.each([
  { why: 'nearly 16:9', height: 1090, fps: 30, found: {}, block: null },
  {
    why: '4:3',
    height: 1440,
    fps: 30,
    found: {},
    block: 'The cloud renders 16:9, 9:16 and 1:1 videos. This one is 4:3, so it renders on this Mac.',
  },
  {
    why: 'a missing file before the shape',
    height: 1440,
    fps: 30,
    found: { missing: ['a.mp4'] },
    block: "a.mp4 is missing from this project, so the cloud can't render it. It renders on this Mac.",
  },
  {
    why: 'the size before the rate',
    height: 1080,
    fps: 29.97,
    found: { tooBig: true },
    block: 'This project is 612 MB; the cloud takes up to 500 MB.',
  },
  {
    why: 'a rate near one of its own',
    height: 1080,
    fps: 29.97,
    found: {},
    block:
      'Cloud renders at 24, 25, 30 or 60 fps. This one is 29.97 fps, so it renders on this Mac. Pick 30 fps to use the cloud.',
  },
])('the cloud and $why', ({ height, fps, found, block }) => {
  expect(cloudBlock({ width: 1920, height }, fps, { ...upload, ...found }, 'Mac')).toBe(block);
});

// Both reasons share one path, so the headline counts one file while the sentence names both
// reasons.
test('a file that is left out for two reasons is still one', () => {
  expect(leftOutWords((['file_type', 'blocklisted'] as const).map((reason) => ({ path: 'a/key', reason })))).toEqual({
    headline: 'key will be left out',
    why: "It's outside this project, in a private folder or not a media, font, CSS or JS file, so the cloud won't get it.",
  });
});
