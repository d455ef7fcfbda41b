import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { openPage } from '@vantora/browser/page.ts';
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { readFrames } from '@vantora/ffmpeg/readFrames.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { playFilm } from '../film/playFilm.ts';
import { type Encoding, pictureInput, videoArguments } from './formats.ts';
import { createReadyFilm } from './readyFilm.ts';
import { renderFilm } from './renderFilm.ts';

interface RenderSpeed {
  frames: number;
  /** From the call to the finished file. */
  seconds: number;
  framesPerSecond: number;
  /** The encoder alone, given the same pictures out of memory: no render is faster. Not with `workers` or `isReady`. */
  encoderFramesPerSecond?: number;
}

const rate = { num: 30, den: 1 };
const encoding: Encoding = { format: 'mp4', quality: 'standard' };

/** Pictures that are held for the encoder: half a gigabyte at 1080p. */
const HELD = 150;

/**
 * Renders a film as an export does, then lets the encoder show what it can on the same machine at the same time. `isReady`:
 * as in the app, where the film was expected.
 */
export async function measureRender(
  folder: string,
  size: Size,
  { signal, workers, isReady }: { signal: AbortSignal; workers?: number; isReady?: boolean },
): Promise<RenderSpeed> {
  const place = await mkdtemp(join(tmpdir(), 'vantora-speed-'));
  try {
    const output = join(place, 'film.mp4');
    const ready = isReady ? createReadyFilm(signal) : undefined;
    await ready?.hold(folder, 'now');
    const began = performance.now();
    const { frames } = await renderFilm({
      folder,
      output,
      rate,
      encoding,
      workers,
      early: ready?.startOf('now'),
      signal,
      tell: () => {},
      warn: () => {},
    });
    const seconds = (performance.now() - began) / 1000;
    if (workers || isReady) return { frames, seconds, framesPerSecond: frames / seconds };
    const encoderFramesPerSecond = await measureEncoder(output, size, frames, signal);
    return { frames, seconds, framesPerSecond: frames / seconds, encoderFramesPerSecond };
  } finally {
    await rm(place, { recursive: true, force: true });
  }
}

/** Frames a second of the encoder alone, given the pictures of a film out of memory. */
export async function measureEncoder(film: string, size: Size, frames: number, signal: AbortSignal): Promise<number> {
  const pictures = await readPictures(film, size, signal);
  const args = [...pipeInput(...pictureInput(size, rate, 'yuv420p')), ...videoArguments(encoding, false)];
  const again = `${film}.again.mp4`;
  const encoder = startFfmpeg([...args, again], { signal });
  const began = performance.now();
  for (let frame = 0; frame < frames; frame += 1) await encoder.write(pictures[frame % pictures.length]!);
  encoder.finish();
  await encoder.done;
  const seconds = (performance.now() - began) / 1000;
  await rm(again);
  return frames / seconds;
}

const SCREENSHOTS = 20;

/** Frames a second of the plain way: one page that plays its own videos, a seek and a screenshot each, nothing encoded. */
export async function measureScreenshots(folder: string, signal: AbortSignal): Promise<number> {
  const film = await playFilm(folder, { path: FILM_PAGE, warn: () => {} });
  const browser = await startBrowser({ signal });
  try {
    const page = await openPage(browser, { width: 1920, height: 1080 });
    await page.go(new URL('film/index.html', film.address).href);
    await page.run('__player.whenReady()');
    const began = performance.now();
    for (let frame = 0; frame < SCREENSHOTS; frame += 1) {
      await page.run(`__player.renderSeek(${3 + frame / rate.num})`);
      await page.capture({ type: 'jpeg', quality: 90 });
    }
    return SCREENSHOTS / ((performance.now() - began) / 1000);
  } finally {
    await Promise.all([browser.close(), film.close()]);
  }
}

async function readPictures(film: string, { width, height }: Size, signal: AbortSignal): Promise<Uint8Array[]> {
  const output = ['-map', '0:v', '-frames:v', String(HELD), '-f', 'rawvideo', '-pix_fmt', 'yuv420p', 'pipe:1'];
  const run = startFfmpeg([...fileInput(film), ...output], { signal });
  const next = readFrames(run.output);
  const pictures: Uint8Array[] = [];
  for (;;) {
    const picture = new Uint8Array(width * height * 1.5);
    if (!(await next(picture))) break;
    pictures.push(picture);
  }
  await run.done;
  return pictures;
}
