/*
 * Makes a small film from a white video with a tone and a black element that wipes over it,
 * renders it with `renderFilm`, and reads the finished file back through FFmpeg. The checks rest
 * on decoded pixels and samples, so they cover timing, picture and sound together.
 */
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { renderFilm } from './renderFilm.ts';

test('a video that gives way to the next clip stays in the film until it is covered, and no longer is heard', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantora-transition-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const source = ['-f', 'lavfi', '-i', 'color=white:s=160x90:r=10:d=3', '-f', 'lavfi', '-i', 'sine=440:d=3'];
  await runFfmpeg([...source, '-pix_fmt', 'yuv420p', join(folder, 'white.mp4')]);
  writeFileSync(
    join(folder, 'index.html'),
    `<style>body { background: black } video, i { position: absolute; inset: 0; width: 160px; height: 90px }</style>
    <div data-composition-id="film" data-width="160" data-height="90" data-duration="2">
      <video src="white.mp4" data-start="0" data-duration="1" data-track-index="0"></video>
      <i style="background: black" data-start="1" data-duration="1" data-track-index="0"
        data-transition="wipe" data-transition-duration="0.5"></i>
    </div>`,
  );
  const output = join(folder, 'film.mp4');
  await renderFilm({
    folder,
    output,
    rate: { num: 10, den: 1 },
    encoding: { format: 'mp4', quality: 'standard' },
    signal: new AbortController().signal,
    tell: () => {},
    warn: () => {},
  });
  const pictures = await runFfmpeg(['-i', output, '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1']);
  // One byte per pixel: frame 9 at x 10 is byte 9 * 14400 + 45 * 160 + 10 = 136810, on the middle
  // row.
  const isWhite = (frame: number, x: number) => pictures.output[frame * 160 * 90 + 45 * 160 + x]! > 128;
  // At 10 frames a second, frame 9 is the last before the wipe, 12 and 13 lie inside its half
  // second, and 15 is the first after it. The left point turns black before the right one.
  const seen = [9, 12, 13, 15].map((frame) => [10, 150].map((x) => isWhite(frame, x)));
  expect(seen).toEqual([
    [true, true],
    [false, true],
    [false, true],
    [false, false],
  ]);
  const sound = await runFfmpeg(['-i', output, '-f', 's16le', '-ac', '1', '-ar', '8000', 'pipe:1']);
  const samples = new Int16Array(sound.output.buffer, sound.output.byteOffset, sound.output.length >> 1);
  // Both stretches keep away from second 1, where the sound stops, so a slightly blurred edge does
  // not decide the result.
  const loudest = (from: number, to: number) => Math.max(...samples.slice(from * 8000, to * 8000).map(Math.abs));
  expect([loudest(0.5, 0.9) > 500, loudest(1.1, 1.9) > 500]).toEqual([true, false]);
});
