import { realTime } from './realTime.ts';

/** Film scripts are given as many frames a second as most screens have, however many are rendered. */
export const BEATS_PER_SECOND = 60;

interface Timer {
  run: () => void;
  /** Milliseconds of the film. */
  due: number;
  every?: number;
}

interface Frame {
  callback: FrameRequestCallback;
  /** Asked for while the film stood still, by something that has just come: it is given a frame at once. */
  isFresh: boolean;
}

/** The part of the timeline library that runs on frames of its own. */
export interface BeatingLibrary {
  ticker?: { wake: () => void; _listeners?: unknown[] };
  globalTimeline?: { getChildren: (nested: boolean) => FreeMotion[] };
}
/** What runs beside the page, and on the same time. */
export interface Follower {
  isIdle: () => boolean;
  beat: (milliseconds: number, steps: boolean) => Promise<void>;
  /** What it was asked for has been done, and is seen. */
  settled: (milliseconds: number) => Promise<void>;
}

interface FreeMotion {
  paused: () => boolean;
  totalDuration: () => number;
  delay: () => number;
}

/** What has just come may ask for a frame to be measured in, and for one more to be shown in. */
const DEEPEST_TURN = 3;
/** Turns between two of the film's frames: some callbacks hide how deep they are. */
const MOST_TURNS = 50;
/** A chain of promises between two callbacks is done by then. */
const LINKS = 24;
/** While the page is read. Many scripts take 0 for "not begun". Milliseconds. */
const READING = 1e-3;
/** A script that does nothing but wait for a time comes to it. Milliseconds that each look at the clock takes. */
const LOOK = 1e-4;
/** Sketches draw only after their first frames, and nobody is to see them empty: the film begins this much later. */
export const PRELUDE = { beats: 2, milliseconds: 2000 / BEATS_PER_SECOND };

/**
 * Gives a page's scripts the film's time: frames, timers, `performance.now`, `Date` and random numbers. None of them moves
 * but by `beat`, so what scripts move by themselves is the same in preview, still and film.
 */
export function createFilmClock(page: Window & typeof globalThis) {
  const frames = new Map<number, Frame>();
  const timers = new Map<number, Timer>();
  /** Callbacks that ask for the next frame themselves. */
  const loops = new WeakSet<FrameRequestCallback>();
  /** Frames that the timeline library asks for whether it has work or not. */
  const idle = new WeakSet<FrameRequestCallback>();
  const libraries = new Set<BeatingLibrary>();
  const followers = new Set<Follower>();
  let last = 0;
  let now = READING;
  let isBeating = false;
  let running: FrameRequestCallback | undefined;
  let isHeeding = false;
  let turns = 0;
  let depth = 0;
  let isTurning = false;
  let seed = 0;

  const RealDate = page.Date;
  const midnight = new RealDate().setHours(0, 0, 0, 0);

  let looks = 0;
  const read = () => now + LOOK * looks++;
  const setTo = (milliseconds: number) => {
    looks = 0;
    now = Math.max(READING, PRELUDE.milliseconds + milliseconds);
    turns = 0;
    seed = Math.round(now * 64);
  };

  const attempt = (work: () => unknown) => {
    try {
      work();
    } catch (failure) {
      page.reportError(failure);
    }
  };

  const addTimer = (repeats: boolean) =>
    ((handler: TimerHandler, delay = 0, ...given: unknown[]) => {
      const run = typeof handler === 'function' ? () => void handler(...given) : () => void page.eval(handler);
      // In a chain of timers the browser lets time pass, too.
      const shortest = repeats ? 4 : Number(isBeating || depth > DEEPEST_TURN);
      const wait = Math.max(Number(delay) || 0, shortest);
      last += 1;
      timers.set(last, { run, due: now + wait, ...(repeats && { every: wait }) });
      turnSoon();
      return last;
    }) as typeof setTimeout;
  const dropTimer = (id?: number) => void timers.delete(id!);

  const requestFrame = (callback: FrameRequestCallback) => {
    last += 1;
    if (isHeeding) idle.add(callback);
    if (callback === running) loops.add(callback);
    frames.set(last, { callback, isFresh: !isBeating && !loops.has(callback) && depth < DEEPEST_TURN });
    turnSoon();
    return last;
  };

  const dueTimers = () =>
    [...timers].filter(([, { due }]) => due <= now).toSorted(([, one], [, other]) => one.due - other.due);
  const freshFrames = () => [...frames].filter(([, { callback, isFresh }]) => isFresh && !idle.has(callback));

  async function runTimers(mayRepeat: boolean) {
    for (let all = dueTimers(); all.length > 0; all = mayRepeat ? dueTimers() : []) {
      for (const [id, timer] of all) {
        if (!timers.has(id)) continue;
        if (timer.every === undefined) timers.delete(id);
        else timer.due = mayRepeat ? timer.due + timer.every : now + timer.every;
        attempt(timer.run);
        await chainsDone();
      }
    }
  }

  async function runFrames(asked: [number, Frame][]) {
    for (const [id, { callback }] of asked) {
      if (!frames.delete(id)) continue;
      running = callback;
      attempt(() => callback(now));
      await chainsDone();
    }
    running = undefined;
  }

  /** While the film stands, what has just come is done all the same: a picture that was loaded is drawn, a script begins. */
  function turnSoon() {
    if (isBeating || isTurning || turns >= MOST_TURNS) return;
    if (dueTimers().length === 0 && freshFrames().length === 0) return;
    isTurning = true;
    realTime.setTimeout(() => void turn());
  }
  async function turn() {
    if (!isBeating) {
      turns += 1;
      depth += 1;
      await runTimers(false);
      await runFrames(freshFrames());
    }
    isTurning = false;
    turnSoon();
    if (!isTurning) depth = 0;
  }

  Object.assign(page, {
    setTimeout: addTimer(false),
    setInterval: addTimer(true),
    clearTimeout: dropTimer,
    clearInterval: dropTimer,
    requestAnimationFrame: requestFrame,
    cancelAnimationFrame: (id: number) => void frames.delete(id),
    Date: new Proxy(RealDate, {
      construct: (real, given, target) =>
        Reflect.construct(real, given.length === 0 ? [midnight + read()] : given, target) as object,
      apply: (real) => new real(midnight + read()).toString(),
      get: (real, name) =>
        name === 'now' ? () => Math.floor(midnight + read()) : (Reflect.get(real, name) as unknown),
    }),
  });
  page.Date.prototype.constructor = page.Date;
  page.performance.now = read;
  // Begun anew with each moment, so that grain and jitter are those of their moment, whatever was shown before.
  page.Math.random = () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };

  return {
    now: () => now - PRELUDE.milliseconds,
    lead: (follower: Follower) => void followers.add(follower),
    leave: (follower: Follower) => void followers.delete(follower),
    /** The library keeps asking for frames; those are no motion while nothing runs in it. */
    heed(library: BeatingLibrary) {
      libraries.add(library);
      isHeeding = true;
      library.ticker?.wake();
      isHeeding = false;
    },
    /** Nothing of the film would notice that time passes. */
    isIdle: () =>
      [...timers.values()].every(({ due }) => due <= now) &&
      [...frames.values()].every(({ callback, isFresh }) => isFresh || idle.has(callback)) &&
      [...followers].every((follower) => follower.isIdle()) &&
      [...libraries].every(
        ({ ticker, globalTimeline }) =>
          (ticker?._listeners?.length ?? 0) <= 1 &&
          (globalTimeline?.getChildren(false) ?? []).every(
            (motion) => motion.paused() || motion.totalDuration() + motion.delay() === 0,
          ),
      ),
    /** What has come while the film stood still has been done. */
    isSettled: () => !isTurning,
    async settled() {
      const turned = async () => {
        while (isTurning) await new Promise((done) => realTime.setTimeout(done));
      };
      await turned();
      if (followers.size === 0) return;
      await Promise.all([...followers].map((follower) => follower.settled(now - PRELUDE.milliseconds)));
      await turned(); // with what they have answered
    },
    /** Only tells the time. */
    setTo,
    /**
     * Lets the film's scripts have one frame at that time, and before it what was due by then. `steps`: it follows the
     * frame before, so a timer that repeats catches up.
     */
    async beat(milliseconds: number, { steps }: { steps: boolean }): Promise<void> {
      setTo(milliseconds);
      isBeating = true;
      try {
        await runTimers(steps);
        await runFrames([...frames]);
        await Promise.all([...followers].map((follower) => follower.beat(milliseconds, steps)));
      } finally {
        isBeating = false;
      }
    },
  };
}

export type FilmClock = ReturnType<typeof createFilmClock>;

/** Callbacks are run by a script here, so what they have promised would else wait until all of them have run. */
async function chainsDone() {
  const done = Promise.resolve();
  for (let link = 0; link < LINKS; link += 1) await done;
}

/** Libraries stop while nobody looks at the page, and would be late for the rest of the film. */
export function keepSeen(page: Window & typeof globalThis) {
  Object.defineProperties(page.Document.prototype, {
    hidden: { get: () => false, configurable: true },
    visibilityState: { get: () => 'visible', configurable: true },
  });
  page.addEventListener('visibilitychange', (event) => event.stopImmediatePropagation(), { capture: true });
}
