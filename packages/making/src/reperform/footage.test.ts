/*
 * Runs real ffmpeg on small generated films to check two steps: joining overlapping takes into one
 * shot, and blurring a face for a limited time. The pictures are made so that a fault shows in
 * plain pixel values: a grey that rises evenly gives away a jump at a seam, and thin lines vanish
 * where the blur lies. All files go into one temporary folder, which is removed at the end.
 */
import { grayFrames } from '@vantora/ffmpeg/pieces/grayFrames.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { blurFaces } from './blurFaces.ts';
import { joinTakes } from './joinTakes.ts';

const { signal } = new AbortController();
let folder: string;
const at = (name: string) => join(folder, name);
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vna-reperform-test-'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

const film = (name: string, source: string, ...more: string[]) =>
  runFfmpeg(['-f', 'lavfi', '-i', source, ...more, '-pix_fmt', 'yuv420p', at(name)]);

test.each([
  { why: 'made-up frames', blend: undefined, by: 'interpolated' },
  {
    why: 'a dissolve where none can be made',
    // The message has two lines on purpose: only the first may reach the answer, as `dissolved (No
    // model)`.
    blend: () => Promise.reject(new Error('No model\nhere')),
    by: 'dissolved (No model)',
  },
])('takes that begin late or end early make one shot with the sound of the source: $why', async ({ blend, by }) => {
  // The grey rises with each frame, in both takes alike.
  const rising = (from: number) => `color=gray:s=160x90:r=24:d=3,geq=lum='40+2*(N+${from})':cb=128:cr=128`;
  // Take a has frames 0 to 49 of its 60. Take b starts at plan frame 30 and has 40 frames, so it
  // ends at 69 of 84. Both show 40 + 2 × the plan frame: frame 30 is 100 in each.
  await film('a.mp4', rising(0), '-frames:v', '50');
  await film('b.mp4', rising(30), '-frames:v', '40');
  // Size and rate differ from the takes, so the 160 wide, 84 frame result below shows that the
  // picture follows the takes. `sine` has no end of its own, hence `-t 4`.
  await film('talk.mp4', 'color=red:s=320x180:r=30:d=4', '-f', 'lavfi', '-i', 'sine=300', '-t', '4');
  const made = await joinTakes({
    pieces: [
      { name: 'P0a', shot: 0, start: 0, end: 60, use: 60 },
      { name: 'P0b', shot: 0, start: 30, end: 84, use: 54 },
    ],
    shots: [{ start: 0, end: 84 }],
    picked: new Map([
      ['P0a', { file: at('a.mp4'), offset: 0 }],
      ['P0b', { file: at('b.mp4'), offset: 0 }],
    ]),
    source: { file: at('talk.mp4'), start: 0.2, seconds: 3.5 },
    ...{ output: at('joined.mp4'), signal, ...(blend && { blend }) },
  });
  expect(made).toBe(by);
  const { audio, seconds, video } = await probe(at('joined.mp4'));
  expect([video!.width, video!.frames, seconds, audio?.codec]).toEqual([160, 84, expect.closeTo(3.5, 1), 'aac']);
  const { frames } = await grayFrames(at('joined.mp4'), { start: 0, seconds: 4, rate: 24 });
  const greys = frames.map((frame) => frame.reduce((sum, value) => sum + value, 0) / frame.length);
  // `slice(1, …)` shifts the index by one, so `greys[frame]` is the frame before. A step is
  // normally about 2; a seam that skipped four frames would give about 10 and fail.
  const steps = greys.slice(1, 70).map((grey, frame) => grey - greys[frame]!);
  expect(Math.max(...steps.map(Math.abs))).toBeLessThan(8);
  // The second take has no more frames: its last one stays.
  expect(Math.abs(greys[83]! - greys[72]!)).toBeLessThan(3);
});

test.each([
  { why: 'the whole box', matte: false, seen: [0, 0] },
  { why: 'only the person', matte: true, seen: [0, 1] },
])('a face is blurred around its moment, and $why', async ({ matte, seen }) => {
  await film('lines.mp4', "color=black:s=320x640:r=25:d=2,geq=lum='if(mod(floor(X/4),2),235,16)':cb=128:cr=128");
  // The person fills the left half.
  const half = "color=white:s=80x160:r=25:d=2,format=yuva420p,geq=lum=235:cb=128:cr=128:a='if(lt(X,40),255,0)'";
  // Not made with `film`, whose yuv420p would drop the alpha channel. libvpx needs alternate
  // reference frames off to encode alpha.
  await runFfmpeg(['-f', 'lavfi', '-i', half, '-c:v', 'libvpx-vp9', '-auto-alt-ref', '0', at('person.webm')]);
  const box = { x: 80, y: 200, width: 160, height: 160, sigma: 12 };
  await blurFaces({ file: at('lines.mp4'), start: 0, seconds: 2 }, [{ t: 0.1, ...box }], {
    ...{ output: at('guide.mp4'), matte: matte ? at('person.webm') : undefined, signal },
  });
  const { audio, video } = await probe(at('guide.mp4'));
  // The film is enlarged 2.25 times, from 320x640. It has no sound, yet the guide must have a
  // stereo track.
  expect([video!.width, video!.height, audio?.channels]).toEqual([720, 1440, 2]);
  /** Whether the lines are still seen around a place. */
  const linesAt = async (second: number, x: number) => {
    const crop = `crop=40:4:${x}:600,format=gray`;
    const picture = ['-ss', String(second), '-i', at('guide.mp4'), '-frames:v', '1', '-vf', crop];
    const { output } = await runFfmpeg([...picture, '-f', 'rawvideo', 'pipe:1']);
    return Math.max(...output) - Math.min(...output) > 100 ? 1 : 0;
  };
  // In the enlarged picture the box spans 180 to 540 across and the person ends at 360. Both
  // places are inside the box, but only 270 is on the person, so with a matte the lines at 430
  // stay.
  const places = [270, 430];
  expect([
    await Promise.all(places.map((x) => linesAt(0, x))),
    await Promise.all(places.map((x) => linesAt(1, x))),
  ]).toEqual([seen, [1, 1]]);
});
