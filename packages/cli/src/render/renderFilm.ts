import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { FrameRate } from '@vantora/studio-contracts/render/frameRate.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RenderEvent } from '@vantora/studio-contracts/render/toolLines.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { cpus } from 'node:os';
import { dirname, join } from 'node:path';
import type { FilmFacts } from '../page/messages.ts';
import { captureFrames } from './captureFrames.ts';
import { PicturesDiffer, checkPictures } from './checkPictures.ts';
import { type FilmSession, type SessionRequest, loadPage, openStudio, withFilm } from './filmSession.ts';
import {
  type Encoding,
  type Format,
  keepsTransparency,
  pictureInput,
  pixelsFor,
  soundArguments,
  videoArguments,
} from './formats.ts';
import { mixSound } from './mixSound.ts';
import { RenderFailure } from './renderFailure.ts';

export interface RenderRequest extends SessionRequest {
  /** The file to write; replaced in one step when the film is whole. */
  output: string;
  rate: FrameRate;
  encoding: Encoding;
  /** Pages that draw at the same time; chosen by the film and the computer when left out. */
  workers?: number;
  /** False: pictures are taken of the pages, which is slow and always right. */
  drawnPages?: boolean;
  tell: (event: RenderEvent) => void;
}

export interface RenderResult {
  frames: number;
  /** From the first picture asked for to the last one encoded. */
  captureMs: number;
}

export async function renderFilm(request: RenderRequest): Promise<RenderResult> {
  let result!: RenderResult;
  try {
    await withFilm(request, (session) =>
      write(request.output, request.encoding.format, async (output) => {
        request.tell({ code: 'load_film' });
        const own = { ...request, output };
        const way = request.drawnPages === false ? 'taken' : 'drawn';
        result = await capture(own, session, way).catch((failure: unknown) => {
          if (!(failure instanceof PicturesDiffer)) throw failure;
          request.warn('This film is recorded the slow way, since the fast one would change its pictures.');
          return capture(own, session, 'taken');
        });
      }),
    );
  } catch (failure) {
    throw diskFull(failure) ?? failure;
  }
  request.tell({ code: 'assemble', done: 1, total: 1 });
  return result;
}

/** Less is not heard. */
const LEAST_TOLD_DB = 0.5;

/** How pictures are got out of the pages: drawn by themselves, or taken of them, which is slow and always right. */
type Way = 'drawn' | 'taken' | 'transparent';

async function capture(request: RenderRequest, session: FilmSession, way: Way): Promise<RenderResult> {
  const { rate, encoding, tell } = request;
  const { film, browser, size, signal } = session;
  const most = Math.max(1, cpus().length - 1);
  const usual = way === 'drawn' ? Math.max(1, Math.floor((cpus().length * 3) / 8)) : most;
  const kind = { drawsItself: way === 'drawn', transparent: way === 'transparent' };
  const pages = await Promise.all(Array.from({ length: request.workers ?? usual }, () => loadPage(session, kind)));
  const facts = await pages[0]!.run<FilmFacts>('__vnaCapture.read()');
  refuseHoles(facts, rate);
  if (facts.isOpen && keepsTransparency(encoding) && way !== 'transparent') {
    await Promise.all(pages.map((page) => page.close()));
    return capture(request, session, 'transparent');
  }
  const frames = Math.max(1, Math.ceil((facts.seconds * rate.num) / rate.den - 1e-4));

  tell({ code: 'mix_sound' });
  const sound = soundArguments(encoding.format);
  const mix = join(browser.profile, 'mix.wav');
  const pixels = way === 'drawn' ? pixelsFor(encoding.format) : null;
  const [loweredDb, studio] = await Promise.all([
    sound ? session.waitsFor(mixSound(facts.sounds, mix, { seconds: facts.seconds, ...film, signal })) : undefined,
    openStudio(session, { rate, facts, pages, pixels, transparent: kind.transparent, ahead: 4 * most + 8 }),
  ]);

  tell({ code: 'mix_sound', done: 1, total: 1, ...(loweredDb && loweredDb >= LEAST_TOLD_DB && { loweredDb }) });

  const check = pixels ? checkPictures(session, { frames, rate, pixels }) : undefined;
  const began = performance.now();
  const heard = loweredDb !== undefined ? ['-i', mix, '-map', '0:v', '-map', '1:a', ...sound!] : [];
  const made = videoArguments(encoding, kind.transparent);
  const args = [...pipeInput(...pictureInput(size, rate, pixels)), ...heard, ...made, request.output];
  const encoder = startFfmpeg(args, { signal, silenceMs: 600_000 });
  try {
    await captureFrames({
      ...studio,
      frames,
      rate,
      mostLanes: request.workers ?? most,
      async write(frame, picture) {
        check?.note(frame, picture.bytes);
        await encoder.write(picture.bytes);
        studio.pictures.release(picture);
        tell({ code: 'capture', done: frame + 1, total: frames });
      },
      signal,
    });
    await check?.passed;
    tell({ code: 'encode', done: frames, total: frames });
    encoder.finish();
    await encoder.done;
  } finally {
    await Promise.all([encoder.end(), studio.close()]);
  }
  return { frames, captureMs: performance.now() - began };
}

/** Pictures go into a new folder; every other film is one file, which is replaced in one step. */
async function write(output: string, format: Format, make: (path: string) => Promise<void>) {
  if (format !== 'png') return replaceWhole(output, make);
  const there = await unlessMissing(readdir(output));
  if (there?.length) throw new Refusal(`${output} holds files already. Name a new folder for the pictures.`);
  const temporary = join(dirname(output), `.${randomUUID()}.tmp`);
  try {
    await mkdir(temporary, { recursive: true });
    await make(join(temporary, 'frame-%06d.png'));
    await rename(temporary, output);
  } finally {
    await rm(temporary, { recursive: true, force: true });
  }
}

function refuseHoles({ lostPictures, seconds }: FilmFacts, rate: FrameRate) {
  if (!(seconds > 0)) throw new RenderFailure('broken_film', 'The film has no length. Give its root a data-duration.');
  const seen = lostPictures.filter(({ start }) => start < seconds).toSorted((a, b) => a.start - b.start);
  if (seen.length === 0) return;
  const frame = Math.ceil((seen[0]!.start * rate.num) / rate.den);
  const addresses = seen.map(({ address }) => address).join(', ');
  const sentence = `Frame ${frame} shows ${addresses}, which failed to load, so the render stopped`;
  throw new RenderFailure('IMAGE_MISSING_FROM_FRAME', sentence);
}

function diskFull(failure: unknown): RenderFailure | undefined {
  const isFull =
    codeOf(failure) === 'ENOSPC' || (failure instanceof MediaFailure && /No space left on device/i.test(failure.log));
  const sentence = 'The disk filled up while the video was being made. Free up space and try again.';
  return isFull ? new RenderFailure('disk_full', sentence, { cause: failure }) : undefined;
}
