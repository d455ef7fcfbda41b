import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Page } from '@vantora/browser/page.ts';
import { type Browser, startBrowser } from '@vantora/browser/startBrowser.ts';
import {
  CANVAS_DIMENSIONS,
  presetNamed,
  type ResolutionWord,
  checkOutputResolutionCompatibility,
} from '@vantora/core/facts/outputResolution.ts';
import type { VariableValues } from '@vantora/core/contract/variables.ts';
import type { VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { type OpenFilm, openFilm } from '../film/openFilm.ts';
import { type FilmFacts, type FootageClip, type FootagePixels, type Pixels, pictureBytes } from '../page/messages.ts';
import { type Footage, createFootage } from './footage.ts';
import { type FramePage, loadFilm, startFramePage } from './framePage.ts';
import type { Format } from './formats.ts';
import { createPictures, type Pictures } from './pictures.ts';
import { openPrivateFile } from './privateFiles.ts';
import { findRecordingBrowser } from './recordingBrowser.ts';
import { RenderFailure } from './renderFailure.ts';
import { findWorkFolder } from './workFolder.ts';

export interface SessionRequest {
  /** The project's folder. */
  folder: string;
  /** A page of the project other than its film. */
  composition?: string;
  /** The pictures' size; the film's own when left out. */
  resolution?: ResolutionWord;
  hdr?: boolean;
  /** Where a file is missing, the film is played without it. */
  playsWithHoles?: boolean;
  /** Values for the film's variables, in place of those that it declares. */
  variables?: VariableValues;
  /** For pictures on their way and the browser's own files. */
  workFolder?: string;
  signal: AbortSignal;
  tell?: (event: RenderEvent) => void;
  warn: (sentence: string) => void;
  /** What was begun before the film was asked for. */
  early?: EarlyStart;
}

export interface EarlyStart {
  /** Nothing when it has ended meanwhile. */
  browser: () => Promise<Browser> | undefined;
  /** The film as it was opened; nothing when that was another film, or another state of it. */
  film: (request: SessionRequest) => Promise<OpenSession | undefined>;
}

export interface OpenSession {
  session: FilmSession;
  close: () => Promise<void>;
}

export interface FilmSession {
  film: OpenFilm;
  browser: Browser;
  /** The pictures' size, always even: they share their colours in squares of two by two. */
  size: Size;
  /** Ends with the request's signal, or with the session. */
  signal: AbortSignal;
  /** Tells the person of something in the film that is not as it was written. */
  note: (sentence: string) => void;
  /** Work with a process of its own, which may go on when the rest has failed: the session ends after it. */
  waitsFor: <Value>(work: Promise<Value>) => Promise<Value>;
  /** Pages that were opened before they were asked for: those that draw themselves, and those of which pictures are taken. */
  loaded: Record<'drawn' | 'shown', Promise<Page>[]>;
  /** Made before it was asked for. */
  sound?: FilmSound;
}

/** A film's sound as its video takes it. */
export interface FilmSound {
  format: Format;
  file: string;
  /** By how much it was made quieter. */
  loweredDb: number;
}

/** For pages that draw themselves into a canvas, as fast as the processor allows. */
const captureFlags = [
  '--enable-blink-features=CanvasDrawElement',
  '--disable-frame-rate-limit',
  '--disable-gpu-vsync',
  '--force-color-profile=srgb',
];
const captureFeatures = ['PartitionAllocLargeEmptySlotSpanRing:ring-size/1024']; // see `keepFreedMemory`

/** The browser that films are recorded in. */
export async function startRecordingBrowser({
  workFolder,
  signal,
}: Pick<SessionRequest, 'workFolder' | 'signal'>): Promise<Browser> {
  const [profilesIn, browser] = await Promise.all([findWorkFolder(workFolder), findRecordingBrowser()]);
  return startBrowser({ browser, flags: captureFlags, features: captureFeatures, profilesIn, signal });
}

/** Makes a film one that a browser can load. Who opens it closes it; then nothing of it is left. */
export async function openSession(
  request: SessionRequest,
  starting: Promise<Browser> = startRecordingBrowser(request),
): Promise<OpenSession> {
  const { folder, composition: path = FILM_PAGE, tell, warn } = request;
  starting.catch(() => {}); // told below
  tell?.({ code: 'open_project' });
  const note = (sentence: string) => {
    warn(sentence);
    tell?.({ code: 'open_project', note: sentence });
  };
  const ending = new AbortController();
  const signal = AbortSignal.any([request.signal, ending.signal]);
  const atWork: Promise<unknown>[] = [];
  const waitsFor: FilmSession['waitsFor'] = (started) => {
    atWork.push(started);
    return started;
  };
  let film: OpenFilm | undefined;
  const close = async () => {
    await starting.then((browser) => browser.close()).catch(() => {});
    ending.abort();
    await Promise.allSettled(atWork);
    film?.close();
  };
  try {
    film = await openFilm(folder, {
      path,
      warn,
      note,
      playsWithHoles: request.playsWithHoles === true,
      variables: request.variables,
    });
    const size = pictureSize(film.size, request);
    tell?.({ code: 'start_browser' });
    const browser = await starting.catch((failure: unknown) => {
      request.signal.throwIfAborted();
      if (failure instanceof RenderFailure) throw failure;
      const sentence = `The browser that films are recorded in did not start: ${(failure as Error).message}`;
      throw new RenderFailure('browser_failed', sentence, { cause: failure });
    });
    return { session: { film, browser, size, signal, waitsFor, note, loaded: { drawn: [], shown: [] } }, close };
  } catch (failure) {
    await close();
    request.signal.throwIfAborted();
    throw failure;
  }
}

/** Does `work` with a film that a browser can load; afterwards nothing of it is left. */
export async function withFilm<Result>(
  request: SessionRequest,
  work: (session: FilmSession) => Promise<Result>,
): Promise<Result> {
  const isUsual = request.workFolder === undefined && request.variables === undefined;
  const early = isUsual ? request.early : undefined;
  const { session, close } = (await early?.film(request)) ?? (await openSession(request, early?.browser()));
  try {
    return await work(session);
  } catch (failure) {
    request.signal.throwIfAborted();
    throw failure;
  } finally {
    await close();
  }
}

/** The size of the pictures that are asked for. */
export function pictureSize(own: Size, { resolution: word, hdr }: Pick<SessionRequest, 'resolution' | 'hdr'>): Size {
  const resolution = word && presetNamed(word, own);
  const film = { compositionWidth: own.width, compositionHeight: own.height };
  const check = checkOutputResolutionCompatibility({ ...film, outputResolution: resolution, hdrRequested: hdr });
  if (!check.ok) throw new Refusal(check.message);
  const { width, height } = resolution ? CANVAS_DIMENSIONS[resolution] : own;
  return { width: width - (width % 2), height: height - (height % 2) };
}

export interface Recorder {
  framePages: FramePage[];
  openFramePage: () => Promise<FramePage>;
  /** For a page that shows its frames as a browser does; its pictures are JPEG. */
  startWitness: (page: Page) => Promise<FramePage>;
  footage: Footage | undefined;
  pictures: Pictures;
  close: (options?: { keepsPages?: boolean }) => Promise<void>;
}

export interface RecorderRequest {
  rate: FrameRate;
  facts: FilmFacts;
  /** Loaded already. */
  pages: Page[];
  /** Taken before others are opened. */
  loading?: Promise<Page>[];
  /** Null: pictures are taken of the pages. */
  pixels: Pixels | null;
  transparent?: boolean;
  /** The first frame that will be captured. */
  from?: number;
  /** Frames that videos are decoded ahead. */
  ahead: number;
}

export interface PageKind {
  /** Whether the page draws itself; else pictures can be taken of it. */
  drawsItself: boolean;
  /** Its pictures keep what the film leaves empty. */
  transparent?: boolean;
}

export async function loadPage(session: FilmSession, kind: PageKind): Promise<Page> {
  const early = kind.transparent ? undefined : session.loaded[kind.drawsItself ? 'drawn' : 'shown'].shift();
  // It may have stopped since.
  const page = await early?.then((one) => one.run('0').then(() => one)).catch(() => undefined);
  return page ?? openFilmPage(session, kind);
}

export function openFilmPage({ film, browser, size }: FilmSession, { drawsItself, transparent = false }: PageKind) {
  const address = drawsItself ? film.addresses.drawn : film.addresses.shown;
  return loadFilm(browser, address, { ...film.size, scale: size.width / film.size.width, transparent });
}

/** Pages that capture frames, and the pictures of the film's videos for them. */
export async function openRecorder(session: FilmSession, request: RecorderRequest): Promise<Recorder> {
  const { film, browser, size } = session;
  const ending = new AbortController();
  const signal = AbortSignal.any([session.signal, ending.signal]);
  const { rate, facts, pages, loading = [], pixels, transparent, from = 0, ahead } = request;
  const factsOf = async (clip: FootageClip) => {
    const media = await film.factsOf(clip);
    if (media?.video) return media;
    throw new RenderFailure('source_missing', `The video ${film.pathOf(clip)} could not be read.`);
  };
  const clips = await Promise.all(
    facts.footage.map(async (clip) => ({ ...clip, pixels: footagePixels(clip, (await factsOf(clip)).video!) })),
  );
  const pictures = createPictures(pixels ? pictureBytes(size, pixels) : 0);
  const file = randomUUID();
  const setup = {
    ...size,
    rate,
    worker: film.worker,
    pixels,
    isFree: facts.isFree,
    ...(clips.length > 0 && { footage: { file, clips } }),
  };
  const parts = { browser, server: film.server, pictures, setup, taken: 'png' as const };
  const framePages = await Promise.all(pages.map((page) => startFramePage(page, parts)));
  const shared = clips.length > 0 ? await openPrivateFile(browser.profile, file, 'r+') : undefined;
  return {
    framePages,
    openFramePage: async () =>
      startFramePage(
        await (loading.shift() ?? loadPage(session, { drawsItself: pixels !== null, transparent })),
        parts,
      ),
    startWitness: (page) =>
      startFramePage(page, {
        ...parts,
        setup: { ...setup, pixels: null },
        taken: 'jpeg',
      }),
    footage:
      shared &&
      createFootage({
        clips,
        rate,
        fileOf: film.fileOf,
        factsOf,
        from,
        shared,
        ahead,
        signal,
        waitsFor: session.waitsFor,
      }),
    pictures,
    async close({ keepsPages = false } = {}) {
      ending.abort();
      await Promise.all(framePages.map((framePage) => framePage.close({ keepsPage: keepsPages }).catch(() => {})));
      await shared?.close();
    },
  };
}

/** Colours are shared by squares of two by two, which needs even sizes, and nothing can be seen through them. */
function footagePixels({ width, height }: Size, { hasAlpha }: VideoFacts): FootagePixels['pixels'] {
  return hasAlpha || width % 2 || height % 2 || width < 8 ? 'rgba' : 'yuv420p';
}
