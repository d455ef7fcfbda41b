/*
 * Takes still pictures from a recording with ffmpeg, either tiled into one JPEG or as separate
 * ones. Both ways write to the given folder under a random name, read the result into memory and
 * remove the files, also after a failure or abort.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { chunkSeconds } from '../moments/pickMoments.ts';

interface FrameParts {
  file: string;
  start: Seconds;
  folder: string;
  signal: AbortSignal;
}

const pictureWidth = 480;
const tiles = 4;

/** Four frames of half a minute in one picture. */
export async function tileOf({ file, folder, signal, start }: FrameParts): Promise<Buffer> {
  const out = join(folder, `tile-${randomUUID()}.jpg`);
  // Half a minute over four tiles is one frame every 7.5 seconds. The -2 keeps the proportions and
  // makes the height even.
  const filters = `fps=1/${chunkSeconds / tiles},scale=${pictureWidth}:-2,tile=2x2`;
  const input = fileInput(file, '-ss', String(start), '-t', String(chunkSeconds));
  try {
    await runFfmpeg([...input, '-vf', filters, '-frames:v', '1', '-q:v', '5', out], { signal, background: true });
    return await readFile(out);
  } finally {
    await rm(out, { force: true });
  }
}

/** So many frames of a stretch, evenly apart; fewer where the recording ends. */
export async function framesOf(parts: FrameParts & { seconds: Seconds; count: number }): Promise<Buffer[]> {
  const { count, file, folder, seconds, signal, start } = parts;
  const name = `peak-${randomUUID()}`;
  // The names must match what ffmpeg writes for %d, which counts from 1.
  const fileOf = (frame: number) => join(folder, `${name}-${frame + 1}.jpg`);
  const frames = Array.from({ length: count }, (_, frame) => fileOf(frame));
  const input = fileInput(file, '-ss', String(start), '-t', String(seconds));
  // Three frames of 12 seconds give fps=3/12, one every four seconds.
  const filters = `fps=${count}/${seconds},scale=${pictureWidth}:-2`;
  try {
    await runFfmpeg(
      [...input, '-vf', filters, '-frames:v', String(count), '-q:v', '5', join(folder, `${name}-%d.jpg`)],
      { signal, background: true },
    );
    // A frame that was not written is skipped; the others keep their order.
    const read = await Promise.all(frames.map((frame) => readFile(frame).catch(() => undefined)));
    return read.filter((picture) => picture !== undefined);
  } finally {
    await Promise.all(frames.map((frame) => rm(frame, { force: true })));
  }
}
