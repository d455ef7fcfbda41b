import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';

import { concatList } from '../concatList.ts';
import { ffmpegStatus, forgetFfmpegStatus } from '../ffmpegStatus.ts';
import { runFfmpeg } from '../runFfmpeg.ts';
import { cameraPathOf } from './cameraPath.ts';
import { grayFrames, spacedGrayFrames } from './grayFrames.ts';
import { concatPieces, joinPieces, makeLoop } from './joinPieces.ts';
import { useOwnFfmpeg } from '../ownCopy.testkit.ts';
import { videoInfo } from './videoInfo.ts';

const folder = mkdtempSync(join(tmpdir(), 'ffmpeg-pieces-'));
/**
 * The apostrophe is there on purpose: the path has to survive the quoting of a concat list.
 */
const file = join(folder, "it's.mp4");
const film = { fps: 30, width: 160, height: 96, output: join(folder, 'out.mp4') };

/** Two seconds of a camera that pans over a rough wall, one pixel a frame. */
beforeAll(() => {
  // The crop's left edge is the frame number, so it ends at 59, within the 80 pixels that the wall
  // is wider than the crop.
  const wall = "color=s=240x96:r=30:d=2,format=gray,geq=lum='128+60*sin(X*X/97)+60*sin(Y*Y/53+X/9)',crop=160:96:n:0";
  // Without B-frames packets lie in the order they are shown, which lets the stream copy below cut
  // at a given time.
  return runFfmpeg(['-f', 'lavfi', '-i', wall, '-crf', '10', '-bf', '0', '-pix_fmt', 'yuv420p', file]).then(() => {});
}, 60_000);
afterAll(() => rmSync(folder, { recursive: true }));

/**
 * 135 frames in all. Two fades of 15 frames overlap and leave 105; end to end, 133 are expected,
 * two fewer for two joints; the loop folds 15 of its 60 frames and keeps 45.
 */
const pieces = [60, 45, 30].map((frames) => ({ file, frames }));

test.each([
  { how: 'with fades', make: () => joinPieces(pieces, { ...film, fadeSeconds: 0.5 }), frames: 105 },
  { how: 'end to end', make: () => concatPieces(pieces, film), frames: 133 },
  { how: 'into a loop', make: () => makeLoop(file, { ...film, fadeSeconds: 0.5 }), frames: 45 },
])(
  'pieces joined $how lose no frame',
  async ({ make, frames }) => {
    useOwnFfmpeg(); // whatever that can, newer ones can too
    onTestFinished(() => void vi.unstubAllEnvs());
    expect(await videoInfo(await make())).toMatchObject({ frames, fps: 30, width: 160, vfr: false });
  },
  60_000,
);

test('the camera is followed, and taken to go on where a picture is lost', async () => {
  const seen = await grayFrames(file, { start: 0, seconds: 0.7, rate: 30 });
  // A black picture spoils two steps, the one into it and the one out of it, hence `lost` is 2.
  seen.frames[8] = new Uint8Array(seen.w * seen.h);
  const { x, y, z, lost } = cameraPathOf(seen, 4);
  // Frame 20 is the last of 21. The picture slides left as the crop moves right, so x is -20.
  // `closeTo` with 0 digits allows less than 0.5, so z is multiplied by ten to hold it within 0.05
  // of 1.
  expect([x[20], y[20], z[20]! * 10, lost]).toEqual([
    expect.closeTo(-20, 0),
    expect.closeTo(0, 0),
    expect.closeTo(10, 0),
    2,
  ]);
  expect((await spacedGrayFrames(file, { count: 3 })).frames).toHaveLength(3);
}, 60_000);

test('a list of clips cuts where it says, whatever the files are called', async () => {
  const list = join(folder, 'list.txt');
  writeFileSync(list, concatList([{ path: file, durationSeconds: 0.5 }, file], { videoContainersOnly: true }));
  await runFfmpeg(['-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy', film.output]);
  // 0.5 s at 30 fps gives 15 frames, and the whole file adds 60.
  expect((await videoInfo(film.output)).frames).toBe(75);
  expect(() => concatList(["a\nfile 'b'"])).toThrow('A file to join holds a line break or NUL in its path');
}, 60_000);

test('programs that did not run are asked again', async () => {
  forgetFfmpegStatus();
  vi.stubEnv('VANTORA_FFPROBE_PATH', join(folder, 'none'));
  const before = await ffmpegStatus();
  vi.unstubAllEnvs();
  // Nothing is forgotten between the two calls, so the second can only succeed if the failed
  // answer was not kept.
  expect([before, await ffmpegStatus()]).toEqual([{ ok: false }, { ok: true }]);
}, 60_000);
