import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { readFacts } from '../film/readFacts.ts';
import type { FilmFacts } from '../page/messages.ts';
import { captureFrames } from './captureFrames.ts';
import { PicturesDiffer, checkPictures } from './checkPictures.ts';
import { type FilmSession, type SessionRequest, loadPage, openRecorder, withFilm } from './filmSession.ts';
import { type Encoding, keepsTransparency, pixelsFor } from './formats.ts';
import { whileAlive } from './framePage.ts';
import { mostFramePages, usualFramePages } from './pageCounts.ts';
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
  const kind = { drawsItself: way === 'drawn', transparent: way === 'transparent' };
  const loadBegan = performance.now();
  const firstFramePages = request.workers ?? (way === 'drawn' ? usualFramePages(size) : most);
  const loading = Array.from({ length: firstFramePages }, () => loadPage(session, kind));
  for (const page of loading) page.catch(() => {}); // told when its turn comes
  // The first that is ready begins, and the others join it.
  const first = await Promise.race(loading.map(async (page, at) => (await page, at)));
  let page = await loading.splice(first, 1)[0]!;
  const facts = await whileAlive(page, readFacts(page));
  refuseHoles(facts, rate);
  if (!facts.isFree) {
    await page.close();
    loading.push(loadPage(session, kind));
    page = await loading.shift()!;
  }
  const needed = facts.isOpen && keepsTransparency(encoding) ? 'transparent' : facts.canDraw ? way : 'taken';
  if (needed !== way) {
    await Promise.allSettled([page, ...loading].map(async (one) => (await one).close()));
    return capture(request, session, needed);
  }
  for (const sentence of session.film.lacks) session.note(`${sentence} The video is made without it.`);
  for (const family of facts.lostFonts)
    session.note(`The font ${family} did not load, so another stands in its place.`);
  if (facts.addsSound)
    session.note('A script of the film adds a sound, which is not in the video: only those written in its pages are.');
  if (facts.isOpen && encoding.format === 'mov' && !keepsTransparency(encoding))
    session.note('Nothing lies behind the film, so the video is white there. With ProRes 4444 it stays transparent.');
  const frames = Math.max(1, Math.ceil((facts.seconds * rate.num) / rate.den - 1e-4));

  const pixels = way === 'drawn' ? pixelsFor(encoding) : null;
  const { transparent } = kind;
  const writer = startWriting(session, { output, scratch, encoding, rate, pixels, transparent, facts, tell });
  const recorder = await openRecorder(session, {
    rate,
    facts,
    pages: [page],
    loading,
    pixels,
    transparent,
    ahead: 4 * most + 8,
  }).catch(async (failure: unknown) => {
    await writer.end();
    throw failure;
  });
  // Opening a page holds up all others, so it comes after those that the pictures wait for.
  const loadWitness = () => Promise.allSettled(loading).then(() => loadPage(session, { drawsItself: false }));
  const check = pixels ? checkPictures(session, recorder, { frames, pixels, witness: loadWitness() }) : undefined;
  const began = performance.now();
  try {
    await captureFrames({
      ...recorder,
      frames,
      rate,
      openMs: began - loadBegan,
      firstFramePages,
      // A page that is opened later would have to go all the way there first.
      mostFramePages: facts.isFree ? (request.workers ?? most) : firstFramePages,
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

function refuseHoles({ lostPictures, seconds }: FilmFacts, rate: FrameRate) {
  if (!(seconds > 0)) throw new RenderFailure('broken_film', 'The film has no length. Give its root a data-duration.');
  const seen = lostPictures.filter(({ start }) => start < seconds).toSorted((a, b) => a.start - b.start);
  if (seen.length === 0) return;
  const frame = Math.ceil((seen[0]!.start * rate.num) / rate.den);
  const addresses = seen.map(({ address }) => inList(address)).join(', ');
  const sentence = `Frame ${frame} shows ${addresses}, which failed to load, so the render stopped`;
  throw new RenderFailure('IMAGE_MISSING_FROM_FRAME', sentence);
}

/**
 * A list of addresses is read by their schemes, so a picture of the project has one too. What may be endless in an address, a
 * picture's own bytes or a signature, is left out.
 */
function inList(address: string): string {
  if (address.startsWith('data:')) return address.split(',')[0]!;
  const base = 'project:/';
  return (URL.canParse(address, base) ? new URL(address, base).href : address).replace(/[?#].*$/s, '');
}

function inWords(cause: unknown): RenderFailure | undefined {
  if (codeOf(cause) === 'ENOSPC' || (cause instanceof MediaFailure && /No space left on device/i.test(cause.log)))
    return new RenderFailure(
      'disk_full',
      'The disk filled up while the video was being made. Free up space and try again.',
      { cause },
    );
  if (cause instanceof MediaFailure)
    return new RenderFailure(cause.reason === 'silent' ? 'no_progress' : 'media_failed', cause.message, { cause });
  // Written for the person too, as that there is no FFmpeg.
  const isPlain = cause instanceof Refusal && !(cause instanceof RenderFailure);
  return isPlain ? new RenderFailure('refused', cause.message, { cause }) : undefined;
}
