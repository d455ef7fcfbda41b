/*
 * Renders a small scene with ffmpeg, spoils a copy of it with a filter graph and checks that
 * fitTake brings the copy back to the size and colours of the original. openTake writes both files
 * into a temporary project and hands out the options for fitTake; meanColour then measures
 * original and result in the same way, so that they can be compared channel by channel. The later
 * tests render nothing: they give the functions for cropping, bars and colour tables small inputs
 * whose answers can be worked out by hand.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { useOwnFfmpeg } from '@vantora/ffmpeg/ownCopy.testkit.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { copyFile, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { LookAt } from '../faces/face.ts';
import { barsOf, conformCrop, fitCrop } from './conformTake.ts';
import { fitTake } from './fitTake.ts';
import { matchTables } from './matchTables.ts';
import type { SubjectOf } from './personMatte.ts';

beforeAll(() => {
  useOwnFfmpeg();
});
afterAll(() => void vi.unstubAllEnvs());

/**
 * Even x + w = 145 stays below 160, the middle of the 320 px wide look, so the face lies in the
 * half that the matte below marks as the person.
 */
const face = { x: 75, y: 50, w: 70, h: 80, embedding: [1] };
/**
 * Gives the same face whatever picture it is asked about, so the tests need no real detection.
 */
const lookAt: LookAt = async () => ({ size: { width: 320, height: 180 }, faces: [face] });

async function meanColour(file: string, part = 'crop=iw:ih') {
  // The order matters: the picture becomes RGB by the matrix it was written with, then `part` cuts
  // out a region, and the area scaler averages that region into one pixel.
  const filters = `scale=in_color_matrix=bt709,format=rgb24,${part},scale=1:1:flags=area`;
  const picture = ['-vf', filters, '-frames:v', '1'];
  const { output } = await runFfmpeg([...fileInput(file, '-ss', '1'), ...picture, '-f', 'rawvideo', 'pipe:1']);
  // One rgb24 pixel is three bytes: red, green, blue.
  return [...output.subarray(0, 3)];
}

/** A project with footage, and a take of the same scene that was changed by a filter graph. */
async function openTake(change: string) {
  const project = await mkdtemp(join(tmpdir(), 'vna-take-'));
  // Registered right after the folder exists, so it is removed even when rendering or an
  // expectation fails.
  onTestFinished(() => rm(project, { recursive: true }));
  const [footage, take] = [join(project, 'footage.mp4'), join(project, 'take.mp4')];
  const tags = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-crf', '12'];
  // 0.1 s at 10 frames a second is one frame, so geq computes its pixels once; 29 repeats make it
  // 30 frames, or 3 s. Red runs from 60 to 210, green from 90 to 190 and blue from 130 to 80,
  // which leaves the changes below room before they clip at 0 or 255.
  const scene = `color=s=640x360:r=10:d=0.1,format=rgb24,geq=r='60+150*X/W':g='90+60*X/W+40*Y/H':b='130-50*Y/H',loop=loop=29:size=1`;
  // The conversion uses the same matrix that the tags name; a mismatch would shift the colours
  // before anything is tested.
  const written = 'scale=out_color_matrix=bt709,format=yuv420p';
  await runFfmpeg(['-f', 'lavfi', '-i', scene, '-vf', written, ...tags, footage]);
  await runFfmpeg([...fileInput(footage), '-vf', `${change},${written}`, ...tags, take]);
  // Answers the bare name, relative to the project, which is why the tests join `path` with
  // `project` before they read it.
  const place = async (file: string, name: string) => copyFile(file, join(project, name)).then(() => name);
  return { project, footage, options: { lookAt, place, signal: new AbortController().signal } };
}

test('a tinted take between bars gets the size and the colors of its footage; one that fits stays as it is', async () => {
  const tint = 'format=rgb24,lutrgb=r=val*0.82+20:g=val*0.95:b=val*0.9+4';
  // The 320x180 picture gets 30 black rows above and below, 180 + 60 = 240, so the take differs in
  // size, shape and colour at once.
  const { footage, options, project } = await openTake(`scale=320:180,${tint},pad=320:240:0:30:black`);
  const { path } = await fitTake(project, 'take.mp4', { src: 'footage.mp4', at: 1 }, options);
  expect(path).toBe('take-fit-look.mp4');
  expect((await probe(join(project, path))).video).toMatchObject({ width: 640, height: 360 });
  const [wanted, got] = [await meanColour(footage), await meanColour(join(project, path))];
  // Encoding and rounding move the means a little, so each channel may be off by 3 of 255 steps.
  for (const [at, value] of got.entries()) expect(Math.abs(value - wanted[at]!)).toBeLessThanOrEqual(3);

  // The listing taken before the second call shows afterwards that it added and removed no file,
  // which the returned path alone would not prove.
  const before = await readdir(project);
  // openTake writes only footage.mp4 and take.mp4, so this call builds on a file that the first
  // one left in the project.
  expect(await fitTake(project, 'take-fit.mp4', { src: 'footage.mp4', at: 1 }, options)).toEqual({
    path: 'take-fit.mp4',
  });
  expect(await readdir(project)).toEqual(before);
});

test('a person in another light than the room gets colors of their own; short clips lead in and out of a closer take', async () => {
  // The person stands on the left, where the face is.
  const [cold, warm] = ['lutrgb=r=val*0.8:b=val*0.9+25', 'lutrgb=r=val*0.8+40:b=val*0.8'];
  // The whole picture gets the cold light; the right half of a second copy gets the warm one and
  // is laid over it from the middle on.
  const parted = `format=rgb24,split[a][b];[a]${cold}[a1];[b]${warm},crop=iw/2:ih:iw/2:0[b1];[a1][b1]overlay=W/2:0:format=gbrp`;
  const { footage, options, project } = await openTake(parted);
  // One byte per pixel, row by row: `at % width` is the column, so the left half is 255 and the
  // right half 0.
  const subjectOf: SubjectOf = async ({ height, width }) =>
    Uint8Array.from({ length: width * height }, (_, at) => (at % width < width / 2 ? 255 : 0));
  const request = { src: 'footage.mp4', at: 0.5, to: 2.5, punch: 1 };
  const { joins, path } = await fitTake(project, 'take.mp4', request, { ...options, subjectOf });
  expect(path).toBe('take-fit-look.mp4');
  // Each side is measured on its own, since one mean over both could hide two opposite errors. The
  // middle fifth, columns 256 to 384 of 640, is left out because the two lights meet there.
  for (const side of ['crop=iw*0.4:ih:0:0', 'crop=iw*0.4:ih:iw*0.6:0']) {
    const [wanted, got] = [await meanColour(footage, side), await meanColour(join(project, path), side)];
    for (const [at, value] of got.entries()) expect(Math.abs(value - wanted[at]!)).toBeLessThanOrEqual(4);
  }
  expect(joins).toEqual({ in: expect.stringMatching(/^joins\//), out: expect.stringMatching(/^joins\//) });
  expect((await probe(join(project, joins!.in!))).video?.frames).toBe(8);
});

const none = { left: 0, right: 0, top: 0, bottom: 0 };
const bars = { ...none, top: 60, bottom: 60 };
const frame = { width: 640, height: 480 };
const target = { width: 1280, height: 720 };
// Bars of 60 px lead to a top of 62, so the crop takes 2 more rows at each edge: 480 - 2 * 62 =
// 356. Two of four frames are not enough to crop. In the last case 480 - 170 - 60 = 250 rows would
// remain, about 2.56 to 1, and the frame stays whole.
test.each([
  { why: 'most frames show bars', found: [bars, bars, none, bars], top: 62, height: 356 },
  { why: 'only half of them do', found: [bars, bars, none, none], top: 0, height: 480 },
  { why: 'what is left has no shape that anybody films', found: [{ ...bars, top: 170 }], top: 0, height: 480 },
])('$why', ({ found, top, height }) => {
  expect(conformCrop(found, frame, target)).toMatchObject({ top, height });
});

test('a black frame has no bars; a take that comes closer keeps its middle', () => {
  // Sixteen zeros are a 4x4 picture of one byte per pixel. Every row is as dark as a bar, yet the
  // answer is no bars, or nothing would be left to show.
  expect(barsOf(new Uint8Array(16), { width: 4, height: 4 })).toEqual(none);
  // 1280 / 1.25 = 1024 and 720 / 1.25 = 576; half of what is cut off lies on each side, 128 and
  // 72.
  expect(fitCrop({ left: 0, top: 0, ...target }, target, 1.25)).toEqual({
    left: 128,
    top: 72,
    width: 1024,
    height: 576,
  });
});

test('colors that neither picture shows stay, and no table ever falls', () => {
  // Three equal histograms, one per channel, with a count of 5 in the 17 bins from value - 8 to
  // value + 8 and 0 elsewhere.
  const at = (value: number) =>
    [0, 1, 2].map(() => Float64Array.from({ length: 256 }, (_, at) => (Math.abs(at - value) < 9 ? 5 : 0))) as never;
  const [red] = matchTables(at(100), at(130));
  // The middle of the first peak moves to the middle of the second, while the ends, which neither
  // histogram contains, map to themselves.
  expect([red[0], red[100], red[255]]).toEqual([0, 130, 255]);
  // A falling step would make a brighter input darker than its neighbour.
  expect(red.every((value, index) => index === 0 || value >= red[index - 1]!)).toBe(true);
});
