/*
 * Checks how a background is fitted to the look of a clip, first on bare numbers and then on films
 * made with ffmpeg. The table feeds `levelsMatch` levels made by hand, while the second test runs
 * `matchLook` and compares pixels before and after.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { type Levels, levelsMatch, matchLook } from './lookMatch.ts';

const levels = (lo: number, hi: number, sharp = 4): Levels => ({ lo: [lo, lo, lo], hi: [hi, hi, hi], sharp });
const neutral = { gain: [1, 1, 1], sigma: 0 };

// In the third case the background spans 40 levels and the clip 255, a ratio above 6, yet the gain
// stops at 2.
test.each([
  { why: 'a fade at its beginning stays as it is', ours: [levels(0, 1), levels(0, 200)], first: neutral },
  {
    why: 'one without any contrast is not stretched',
    ours: [levels(50, 200), levels(90, 91)],
    last: { gain: [1, 1, 1] },
  },
  {
    why: 'a dull stretch is never more than doubled',
    ours: [levels(0, 250), levels(100, 140)],
    last: { gain: [2, 2, 2] },
  },
  { why: 'one as soft as the clip is not blurred', ours: [levels(0, 255, 2)], first: neutral },
])('$why', ({ first = {}, last = {}, ours }) => {
  const looks = levelsMatch(ours, [levels(0, 255)]);
  // A case that names just one end leaves the other as `{}`, which matches whatever look is there.
  expect([looks[0], looks.at(-1)]).toMatchObject([first, last]);
});

test('a background takes over how the clip was filmed, and keeps its pictures', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'look-match-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const film = async (name: string, filter: string) => {
    const file = join(folder, name);
    await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=12:d=5', '-vf', filter, '-pix_fmt', 'yuv420p', file]);
    return file;
  };
  // The clip is blurred and its black raised to 0.2 of the range, about 51 of 255; the background
  // should take on both.
  const source = await film('talk.mp4', 'gblur=sigma=3,colorlevels=romin=0.2:gomin=0.2:bomin=0.2');
  const background = await film('harbour.mp4', 'null');
  const output = join(folder, 'matched.mp4');
  await matchLook(background, { source, span: { start: 0, end: 5 }, output, signal: new AbortController().signal });

  const pictureOf = async (file: string) => {
    const at = fileInput(file, '-ss', '3');
    return (await runFfmpeg([...at, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1'])).output;
  };
  const [before, after] = [await pictureOf(background), await pictureOf(output)];
  // The value at 5 percent of the sorted bytes, so that a few stray pixels don't decide as a plain
  // minimum would.
  const darkest = (picture: Buffer) => picture.toSorted()[Math.round(picture.length * 0.05)]!;
  expect(darkest(after)).toBeGreaterThan(darkest(before) + 10);
  // Blurred upwards as well as sideways, and never one plain colour.
  const edges = (picture: Buffer, by: number) =>
    picture.reduce((sum, value, at) => sum + (at < by ? 0 : (value - picture[at - by]!) ** 2), 0) / picture.length;
  // In rgb24 a step of 3 bytes is the pixel to the left, and 320 * 3 bytes is the one a row above.
  for (const by of [3, 320 * 3]) {
    // Blur has to take away over a quarter of the squared differences; the lower limit catches a
    // picture gone flat, whose differences would be near 0.
    expect(edges(after, by)).toBeLessThan(0.75 * edges(before, by));
    expect(edges(after, by)).toBeGreaterThan(0.5);
  }
});
