import { BEATS_PER_SECOND, type FilmClock, PRELUDE } from './filmClock.ts';
import { pageLooks } from './pageLooks.ts';
import { realTime } from './realTime.ts';

interface Parts {
  page: Document;
  clock: FilmClock;
  /** Puts the film's timelines to a moment. */
  seek: (seconds: number) => void;
  /** What the timelines move. */
  targets: () => ReadonlySet<unknown>;
  duration: () => number;
  framesPerSecond: () => number;
  isPlaying: () => boolean;
  /** Pictures of it will last: they are right, however long that takes. */
  isCapture: () => boolean;
  tell: (sentence: string) => void;
}

/** Beats that a playing film may be late by; then it leaves out some. */
const MOST_LATE = 15;
/** Farther than so many beats it is worth finding out whether they can be left out. */
const FAR = 120;
/** The browser is let in at least this often, and a preview waits no longer than that. Milliseconds. */
const STRETCH = 30;
const LONGEST_WALK = 10_000;
/** Shares of the film at which it is looked at, there and back. */
const LOOKS = [0, 0.23, 0.51, 0.78, 0.99];

/**
 * What a film's scripts move by frames and timers of their own: charts, particles, sketches. Some of it depends on its time
 * alone, as all else in a film does, and can be put anywhere ("free"). The rest comes from what was before: it is played
 * through from the start, beat by beat, and there is no way back but to load the page anew.
 */
export function createOwnMotion(parts: Parts) {
  const { page, clock, seek, targets, duration, framesPerSecond, isPlaying, isCapture, tell } = parts;
  /** The last beat of the film's clock that was given. */
  let at = 0;
  /** None before it was left out. */
  let isWhole = true;
  let hasBegun = false;
  let hasMoved = false;
  let isFree: boolean | undefined;
  let beginning: string | undefined;
  let wanted = 0;
  let moving: Promise<boolean> | undefined;

  const beatAt = (seconds: number) => Math.floor(seconds * BEATS_PER_SECOND + 1e-3);
  /** The last beat before each frame of the film is given that frame's own time, so that motion is even at any rate. */
  const secondsAt = (beat: number) => {
    const frame = Math.ceil(((beat + 1 - 1e-3) / BEATS_PER_SECOND) * framesPerSecond()) - 1;
    return Math.max(beat / BEATS_PER_SECOND, frame / framesPerSecond());
  };

  const visit = async (seconds: number) => {
    seek(seconds);
    await clock.beat(seconds * 1000, { steps: false });
  };
  const looks = () => pageLooks(page, targets());

  /** Goes through the film and back: a moment that does not look the same again came from what was before. */
  const comesBack = async (): Promise<boolean> => {
    const seen: string[] = [];
    for (const share of LOOKS) {
      await visit(share * duration());
      seen.push(looks());
      if (seen.length === 1 && beginning !== undefined && seen[0] !== beginning) return false;
    }
    for (const share of LOOKS.toReversed()) {
      await visit(share * duration());
      if (looks() !== seen.pop()) return false;
    }
    return true;
  };

  const walk = async () => {
    const began = realTime.now();
    let since = began;
    hasMoved ||= at < beatAt(wanted);
    while (at < beatAt(wanted)) {
      const left = beatAt(wanted) - at;
      const takesLong = !isCapture() && realTime.now() - began > LONGEST_WALK;
      if (takesLong) tell('What moves by itself in this film takes long to follow, so this picture may not be exact.');
      if (takesLong || (isPlaying() && left > MOST_LATE)) {
        isWhole = false;
        at += left - 1;
      }
      at += 1;
      seek(secondsAt(at));
      await clock.beat(secondsAt(at) * 1000, { steps: true });
      if (realTime.now() - since < STRETCH) continue;
      await new Promise((done) => realTime.setTimeout(done));
      since = realTime.now();
    }
  };

  /** Answers whether the page holds the right picture. */
  const go = async (seconds: number): Promise<boolean> => {
    const isBehind = !isWhole || beatAt(seconds) < at;
    const isFar = !isCapture() && beatAt(seconds) - at > FAR;
    if (isFree === undefined && !isPlaying() && (isBehind || isFar)) isWhole = isFree = await comesBack();
    if (isFree) {
      at = beatAt(seconds);
      await visit(seconds);
      return true;
    }
    if (isWhole || isPlaying()) await walk();
    return isWhole && beatAt(seconds) === at;
  };
  const goOn = async () => {
    for (;;) {
      const target = wanted;
      const isRight = await go(target);
      if (target === wanted) return isRight;
    }
  };

  return {
    /**
     * Gives the first frame of all, once the film's timelines stand at its beginning. Scripts that build them only after a
     * while are given that while before.
     */
    async begin(isBuilt: () => boolean) {
      await clock.settled();
      const isWaiting = (beat: number) => !isBuilt() && beat < BEATS_PER_SECOND;
      for (let beat = 1 - PRELUDE.beats; !clock.isIdle() && (beat < 0 || isWaiting(beat)); beat += 1)
        await clock.beat(secondsAt(beat) * 1000, { steps: true });
      if (!clock.isIdle()) await visit(0);
      if (!clock.isIdle()) beginning = looks();
      hasBegun = true;
    },
    /** While something moves frame by frame, the film is shown in its own frames. */
    momentOf(seconds: number): number {
      if (isFree || (clock.isIdle() && !hasMoved)) return seconds;
      return Math.floor(seconds * framesPerSecond() + 1e-3) / framesPerSecond();
    },
    /**
     * Follows the film to a moment, and answers whether that could be reached: if not, the page has to be loaded anew.
     * Undefined when there is nothing to wait for, as in most films.
     */
    follow(seconds: number): Promise<boolean> | undefined {
      wanted = seconds;
      if (!hasBegun) return undefined; // then it is asked again
      if (!moving && clock.isIdle() && (!hasMoved || (isWhole && beatAt(seconds) >= at))) {
        clock.setTo(seconds * 1000);
        at = beatAt(seconds);
        return undefined;
      }
      moving ??= goOn().finally(() => (moving = undefined));
      return moving;
    },
    /** Whether every moment can be shown at once. If it answers no, the page is good for nothing else. */
    async isFree() {
      isFree ??= (clock.isIdle() && !hasMoved) || (isWhole = await comesBack());
      return isFree;
    },
    /** What another page of the same film has answered. */
    setFree: (free: boolean) => void (isFree = free),
  };
}
