import { within } from '@vantora/browser/page.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import { idleCores, processorTimes } from '@vantora/system/process/processorTimes.ts';
import { createLaneChoice } from './chooseLanes.ts';
import type { Footage } from './footage.ts';
import type { FramePage } from './framePage.ts';
import type { Picture } from './pictures.ts';
import { RenderFailure } from './renderFailure.ts';

export interface CaptureParts {
  frames: number;
  rate: FrameRate;
  /** Those that are ready. */
  framePages: FramePage[];
  /** Opens one more. */
  openFramePage: () => Promise<FramePage>;
  /** How long that took for the first. */
  openMs: number;
  /** As many are at work as soon as they can be; from then on what they show decides. */
  firstFramePages: number;
  /** As many as the computer has room for. */
  mostFramePages: number;
  /** Each page has to be given its frames in their order. */
  inOrder: boolean;
  footage?: Footage;
  /** Takes the pictures in the film's order, and lets go of them. */
  write: (frame: number, picture: Picture) => Promise<void>;
  signal: AbortSignal;
}

/** Frames that may be captured ahead of the one that is written, for each page. */
const AHEAD = 4;
/** A page that gives no picture for this long hangs. */
const SILENCE_MS = 30_000;
/** One that goes through the film from its start has more to do, the first time. */
const LONGEST_WAY_MS = 600_000;
const LOOK_MS = 50;
/** How long the pages are watched before it is decided how many of them should draw, and how many frames each has to have drawn. */
const STRETCH = { ms: 250, frames: 3 };
/** Frames that an encoder takes before it has to keep up with them. */
const FILLING = 60;

/** Hands frames out to whichever page is free, and puts the pictures back in order. */
export async function captureFrames(parts: CaptureParts): Promise<void> {
  const { frames, rate, framePages, openFramePage, openMs, inOrder, footage, write, signal } = parts;
  const { firstFramePages, mostFramePages } = parts;
  const captured = new Map<number, Picture>();
  const again: number[] = [];
  const crashes = new Map<number, number>();
  let next = 0;
  let written = 0;
  let waitedMs = 0;
  let waitsSince = 0;
  let failure: unknown;
  let waiting: (() => void)[] = [];
  const changed = () => {
    const all = waiting;
    waiting = [];
    for (const wake of all) wake();
  };
  const change = () => new Promise<void>((wake) => waiting.push(wake));
  const isOver = () => failure !== undefined || signal.aborted || written === frames;
  const fail = (reason: unknown) => {
    failure ??= reason;
    changed();
  };

  const reached = new Map<FramePage, number>();
  /** How many pages draw; the others rest. */
  let lanes = firstFramePages;
  async function takeFrame(framePage: FramePage): Promise<number | undefined> {
    while (!isOver()) {
      if (framePages.indexOf(framePage) >= lanes) {
        await change();
        continue;
      }
      const place = again.findIndex((frame) => !inOrder || frame > (reached.get(framePage) ?? -1));
      if (place !== -1) return again.splice(place, 1)[0];
      if (next < frames && next < written + AHEAD * Math.min(lanes, framePages.length)) return next++;
      await change();
    }
    return undefined;
  }

  async function work(framePage: FramePage) {
    for (;;) {
      const frame = await takeFrame(framePage);
      if (frame === undefined) return;
      reached.set(framePage, frame);
      const pictures = await footage?.at(frame);
      // It stopped while this hand was empty: that is no fault of this frame.
      if (framePage.hasStopped()) {
        giveBack(frame);
        return isOver() ? undefined : replace(framePage);
      }
      try {
        const silence = inOrder ? LONGEST_WAY_MS : SILENCE_MS;
        captured.set(frame, await within(framePage.capture(frame, pictures ?? []), silence, 'There was no picture'));
      } catch (reason) {
        if (isOver()) return;
        if (reason instanceof RenderFailure) throw reason;
        blame(frame, reason);
        return replace(framePage);
      }
      footage?.done(frame);
      changed();
    }
  }

  function blame(frame: number, reason: unknown) {
    const count = (crashes.get(frame) ?? 0) + 1;
    crashes.set(frame, count);
    if (count > 1) {
      const seconds = ((frame * rate.den) / rate.num).toFixed(1);
      const sentence = `The film stopped the browser twice at ${seconds} s. Make that moment lighter, then render again.`;
      return fail(new RenderFailure('page_crashed', sentence, { cause: reason }));
    }
    giveBack(frame);
  }

  function giveBack(frame: number) {
    again.push(frame);
    again.sort((a, b) => a - b);
    changed();
  }

  /** Several frames of a page are under way at once, and each finds it gone; the first to do so opens another page. */
  async function replace(framePage: FramePage) {
    const place = framePages.indexOf(framePage);
    if (place === -1) return;
    framePages.splice(place, 1);
    changed(); // one that rests takes its place
    await framePage.close().catch(() => {});
    await add();
  }

  async function add(tries = 3): Promise<void> {
    try {
      const framePage = await openFramePage();
      if (isOver()) return await framePage.close();
      framePages.push(framePage);
      start(framePage);
    } catch (reason) {
      if (isOver()) return;
      if (tries > 1) return add(tries - 1);
      const sentence = 'The browser keeps stopping while it loads the film. Close other programs, then render again.';
      throw new RenderFailure('browser_failed', sentence, { cause: reason });
    }
  }

  function start(framePage: FramePage) {
    for (let hand = 0; hand < framePage.framesInHand; hand += 1) work(framePage).catch(fail);
  }

  async function grow(count: number) {
    adding = true;
    // A page that cannot be opened is one less, and no failure.
    await Promise.allSettled(Array.from({ length: count }, () => add(1)));
    adding = false;
    beginStretch();
  }

  const chooseLanes = createLaneChoice();
  let adding = false;
  let stretch = { processor: processorTimes(), at: performance.now(), written };
  function beginStretch() {
    stretch = { processor: processorTimes(), at: performance.now(), written };
    waitedMs = 0;
    if (waitsSince) waitsSince = stretch.at;
  }
  function look() {
    const [ms, drawn] = [performance.now() - stretch.at, written - stretch.written];
    const drawing = Math.min(lanes, framePages.length);
    if (adding || ms < STRETCH.ms || drawn < STRETCH.frames * drawing) return;
    lanes = chooseLanes({
      lanes: drawing,
      open: framePages.length,
      most: mostFramePages,
      openMs,
      framesPerSecond: (drawn / ms) * 1000,
      framesLeft: frames - next,
      waited: Math.min(0.99, (waitedMs + (waitsSince ? performance.now() - waitsSince : 0)) / ms),
      isFilling: stretch.written < FILLING,
      idleCores: idleCores(stretch.processor, processorTimes()),
    });
    if (lanes > framePages.length) void grow(lanes - framePages.length);
    beginStretch();
    changed();
  }
  const timer = setInterval(look, LOOK_MS);

  signal.addEventListener('abort', changed, { once: true });
  for (const framePage of [...framePages]) start(framePage);
  if (framePages.length < lanes) void grow(lanes - framePages.length);
  try {
    while (!isOver()) {
      const picture = captured.get(written);
      if (!picture) {
        waitsSince = performance.now();
        await change();
        waitedMs += performance.now() - waitsSince;
        waitsSince = 0;
        continue;
      }
      captured.delete(written);
      await write(written, picture);
      written += 1;
      changed();
    }
  } finally {
    clearInterval(timer);
    signal.removeEventListener('abort', changed);
    failure ??= written === frames ? undefined : new Error('The capture was stopped.');
    changed();
  }
  signal.throwIfAborted();
  if (failure) throw failure;
}
