import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { copyFile, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { LookAt } from '../faces/face.ts';
import { barsOf, conformCrop, fitCrop } from './conformTake.ts';
import { fitTake } from './fitTake.ts';
import { matchTables } from './matchTables.ts';

const face = { x: 250, y: 100, w: 140, h: 160, embedding: [1] };
const lookAt: LookAt = async () => ({ size: { width: 640, height: 360 }, faces: [face] });

async function meanColour(file: string) {
  const picture = ['-vf', 'scale=in_color_matrix=bt709,format=rgb24,scale=1:1:flags=area', '-frames:v', '1'];
  const { output } = await runFfmpeg([...fileInput(file, '-ss', '1'), ...picture, '-f', 'rawvideo', 'pipe:1']);
  return [...output.subarray(0, 3)];
}

test('a tinted take between bars gets the size and the colors of its footage; one that fits stays as it is', async () => {
  const project = await mkdtemp(join(tmpdir(), 'vna-take-'));
  onTestFinished(() => rm(project, { recursive: true }));
  const [footage, take] = [join(project, 'footage.mp4'), join(project, 'take.mp4')];
  const tags = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709', '-crf', '12'];
  const scene = 'gradients=s=1280x720:c0=0x3a5a7a:c1=0xc89a70:c2=0x6a7a50:n=3:speed=0.00001:seed=4:d=3:r=25';
  const written = 'scale=out_color_matrix=bt709,format=yuv420p';
  await runFfmpeg(['-f', 'lavfi', '-i', scene, '-vf', written, ...tags, footage]);
  const tint = 'format=rgb24,lutrgb=r=val*0.82+20:g=val*0.95:b=val*0.9+4';
  const framed = `scale=640:360,${tint},pad=640:480:0:60:black,${written}`;
  await runFfmpeg([...fileInput(footage), '-vf', framed, ...tags, take]);

  const place = async (file: string, name: string) => copyFile(file, join(project, name)).then(() => name);
  const options = { lookAt, place, signal: new AbortController().signal };
  const { path } = await fitTake(project, 'take.mp4', { src: 'footage.mp4', at: 1 }, options);
  expect(path).toBe('take-fit-look.mp4');
  expect((await probe(join(project, path))).video).toMatchObject({ width: 1280, height: 720 });
  const [wanted, got] = [await meanColour(footage), await meanColour(join(project, path))];
  for (const [at, value] of got.entries()) expect(Math.abs(value - wanted[at]!)).toBeLessThanOrEqual(3);

  const before = await readdir(project);
  expect(await fitTake(project, 'take-fit.mp4', { src: 'footage.mp4', at: 1 }, options)).toEqual({
    path: 'take-fit.mp4',
  });
  expect(await readdir(project)).toEqual(before);
});

const none = { left: 0, right: 0, top: 0, bottom: 0 };
const bars = { ...none, top: 60, bottom: 60 };
const frame = { width: 640, height: 480 };
const target = { width: 1280, height: 720 };
test.each([
  { why: 'most frames show bars', found: [bars, bars, none, bars], top: 62, height: 356 },
  { why: 'only half of them do', found: [bars, bars, none, none], top: 0, height: 480 },
  { why: 'what is left has no shape that anybody films', found: [{ ...bars, top: 170 }], top: 0, height: 480 },
])('$why', ({ found, top, height }) => {
  expect(conformCrop(found, frame, target)).toMatchObject({ top, height });
});

test('a black frame has no bars; a take that comes closer keeps its middle', () => {
  expect(barsOf(new Uint8Array(16), { width: 4, height: 4 })).toEqual(none);
  expect(fitCrop({ left: 0, top: 0, ...target }, target, 1.25)).toEqual({
    left: 128,
    top: 72,
    width: 1024,
    height: 576,
  });
});

test('colors that neither picture shows stay, and no table ever falls', () => {
  const at = (value: number) =>
    [0, 1, 2].map(() => Float64Array.from({ length: 256 }, (_, at) => (Math.abs(at - value) < 9 ? 5 : 0))) as never;
  const [red] = matchTables(at(100), at(130));
  expect([red[0], red[100], red[255]]).toEqual([0, 130, 255]);
  expect(red.every((value, index) => index === 0 || value >= red[index - 1]!)).toBe(true);
});
