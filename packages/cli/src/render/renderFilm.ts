import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { cpus, freemem, totalmem } from 'node:os';
import { readFacts } from '../film/readFacts.ts';
import type { FilmFacts } from '../page/messages.ts';
import { captureFrames } from './captureFrames.ts';
import { PicturesDiffer, checkPictures } from './checkPictures.ts';
import { type FilmSession, type SessionRequest, loadPage, openRecorder, withFilm } from './filmSession.ts';
import { type Encoding, keepsTransparency, pixelsFor } from './formats.ts';
import { whileAlive } from './framePage.ts';
import { RenderFailure } from './renderFailure.ts';
import { startWriting } from './writeFilm.ts';
import { writeInScratch } from './writeInScratch.ts';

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
    await withFilm({ ...request, hdr: request.encoding.hdrMode === 'force-hdr' }, (session) =>
      writeInScratch(request.output, request.encoding.format, async (scratch, output) => {
        request.tell({ code: 'load_film' });
        const own = { ...request, scratch, output };
        const way = request.drawnPages === false ? 'taken' : 'drawn';
        result = await capture(own, session, way).catch((failure: unknown) => {
          if (!(failure instanceof PicturesDiffer)) throw failure;
          request.warn('This film is recorded the slow way, since the fast one would change its pictures.');
          return capture(own, session, 'taken');
        });
      }),
    );
  } catch (failure) {
    throw inWords(failure) ?? failure;
  }
  request.tell({ code: 'assemble', done: 1, total: 1 });
  return result;
}

/** How pictures are got out of the pages: drawn by themselves, or taken of them, which is slow and always right. */
type Way = 'drawn' | 'taken' | 'transparent';

async function capture(
  request: RenderRequest & { scratch: string },
  session: FilmSession,
  way: Way,
): Promise<RenderResult> {
  const { output, scratch, rate, encoding, tell } = request;
  const { size, signal } = session;
  const most = mostFramePages(size);
  const usual = way === 'drawn' ? Math.min(most, Math.max(1, Math.floor(cpus().length / 4))) : most;
  const kind = { drawsItself: way === 'drawn', transparent: way === 'transparent' };
  // Now, while no frame is drawn yet: opening a page holds up all others.
  const witness = way === 'drawn' ? loadPage(session, { drawsItself: false }) : undefined;
  witness?.catch(() => {}); // then the pictures go unchecked
  const pages = await Promise.all(Array.from({ length: request.workers ?? usual }, () => loadPage(session, kind)));
  const facts = await whileAlive(pages[0]!, readFacts(pages[0]!));
  refuseHoles(facts, rate);
  if (!facts.isFree) {
    await pages[0]!.close();
    pages[0] = await loadPage(session, kind);
  }
  const needed = facts.isOpen && keepsTransparency(encoding) ? 'transparent' : facts.canDraw ? way : 'taken';
  if (needed !== way) {
    await Promise.allSettled([...pages, witness].map(async (page) => (await page)?.close()));
    return capture(request, session, needed);
  }
  for (const sentence of session.film.lacks) session.note(`${sentence} The video is made without it.`);
  for (const family of facts.lostFonts)
    session.note(`The font ${family} did not load, so another stands in its place.`);
  if (facts.addsSound)
    session.note('A script of the film adds a sound, which is not in the video: only those written in its pages are.');
  const frames = Math.max(1, Math.ceil((facts.seconds * rate.num) / rate.den - 1e-4));

  const pixels = way === 'drawn' ? pixelsFor(encoding) : null;
  const { transparent } = kind;
  const writer = startWriting(session, { output, scratch, encoding, rate, pixels, transparent, facts, tell });
  const recorder = await openRecorder(session, { rate, facts, pages, pixels, transparent, ahead: 4 * most + 8 }).catch(
    async (failure: unknown) => {
      await writer.end();
      throw failure;
    },
  );
  const check = pixels && witness ? checkPictures(session, recorder, { frames, pixels, witness }) : undefined;
  const began = performance.now();
  try {
    await captureFrames({
      ...recorder,
      frames,
      rate,
      // A page that is opened later would have to go all the way there first.
      mostFramePages: facts.isFree ? (request.workers ?? most) : pages.length,
      inOrder: !facts.isFree,
      async write(frame, picture) {
        check?.note(frame, picture.bytes);
        await writer.write(picture.bytes);
        recorder.pictures.release(picture);
        tell({ code: 'capture', done: frame + 1, total: frames });
      },
      signal,
    });
    for (const words of new Set(
      (await Promise.all(recorder.framePages.map((framePage) => framePage.scriptFailures()))).flat(),
    ))
      session.note(`A script of the film failed (${words}), so a part of the video may stand still.`);
    tell({ code: 'encode', done: frames, total: frames });
    await Promise.all([
      writer.finish(),
      check?.passed.then(() => recorder.close()).then(() => session.browser.close()),
    ]);
  } finally {
    await Promise.all([writer.end(), recorder.close()]);
  }
  return { frames, captureMs: performance.now() - began };
}

/** Bytes that a page may come to hold, for each pixel of its pictures and besides. */
const LANE_BYTES = { perPixel: 120, besides: 100e6 };

/** As many pages as there are cores and memory for: a film that needs them all leaves the encoder little to do. */
function mostFramePages({ width, height }: Size): number {
  // macOS counts what it could free at once as used.
  const room = process.platform === 'darwin' ? totalmem() / 2 : freemem() * 0.7;
  const fit = Math.floor(room / (width * height * LANE_BYTES.perPixel + LANE_BYTES.besides));
  return Math.max(1, Math.min(cpus().length, fit));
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

function inWords(cause: unknown): RenderFailure | undefined {
  if (codeOf(cause) === 'ENOSPC' || (cause instanceof MediaFailure && /No space left on device/i.test(cause.log)))
    return new RenderFailure(
      'disk_full',
      'The disk filled up while the video was being made. Free up space and try again.',
      { cause },
    );
  if (!(cause instanceof MediaFailure)) return undefined;
  return new RenderFailure(cause.reason === 'silent' ? 'no_progress' : 'media_failed', cause.message, { cause });
}
