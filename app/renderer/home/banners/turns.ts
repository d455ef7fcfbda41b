/** Every banner is seen for so long at least. */
export const MINIMUM_MS = 8_000;
/** One that says nothing more than what it has said gives up its turn after so long; no single wait in a banner is longer. */
export const GRACE_MS = 16_000;

/** Why a banner keeps its turn. Under the pointer its line goes on, and the change waits until the pointer has left. */
export interface Holds {
  pointer: boolean;
  focus: boolean;
  /** The keyboard's focus is inside the banner. */
  frameFocus: boolean;
  /** Something covers the banners. */
  behind: boolean;
}

interface TurnParts {
  /** Whether there is another one to turn to, and things may move. */
  turnsByItself: () => boolean;
  next: () => void;
  /** Shows the turn's line at this share; with `ms` it fills up from there. */
  fill: (share: number, ms: number) => void;
  /** Stops the line, or lets it go on. */
  pause: (held: boolean) => void;
}

const nothing: Holds = { pointer: false, focus: false, frameFocus: false, behind: false };

/** Which banner has the turn is its owner's; here is for how long. All times are milliseconds. */
export function createTurns({ fill, next, pause, turnsByItself }: TurnParts) {
  let holds = nothing;
  let isOwed = false;
  let shownAt = performance.now();
  let heldAt: number | undefined;
  /** What the banner has said last: its time left then. */
  let told = { ms: 0, at: 0 };
  const timers: { minimum?: ReturnType<typeof setTimeout>; silence?: ReturnType<typeof setTimeout> } = {};
  const listeners = new Set<(held: boolean) => void>();

  const isHeld = () => holds.focus || holds.frameFocus || holds.behind;
  /** How long the banner has been on the screen, without the time it was held. */
  const shownFor = () => (heldAt ?? performance.now()) - shownAt;

  function stop(timer: keyof typeof timers) {
    clearTimeout(timers[timer]);
    delete timers[timer];
  }
  function quiet() {
    stop('minimum');
    stop('silence');
  }
  function listenForSilence() {
    stop('silence');
    const left = Math.max(0, told.ms - (shownFor() - told.at));
    timers.silence = setTimeout(() => (isHeld() || holds.pointer ? listenForSilence() : end()), left + GRACE_MS);
  }
  function end() {
    if (!turnsByItself()) return;
    const rest = MINIMUM_MS - shownFor();
    if (isHeld()) isOwed = true;
    else if (rest > 0) {
      stop('minimum');
      timers.minimum = setTimeout(() => {
        stop('minimum');
        end();
      }, rest);
    } else if (holds.pointer) isOwed = true;
    else next();
  }

  function hold(patch: Partial<Holds>) {
    const was = isHeld();
    holds = { ...holds, ...patch };
    const now = isHeld();
    if (now && !was) {
      heldAt = performance.now();
      // What was to end soon ends once it is let go.
      if (timers.minimum !== undefined) isOwed = true;
      stop('minimum');
    } else if (was && !now) {
      shownAt += performance.now() - heldAt!;
      heldAt = undefined;
      listenForSilence();
    }
    if (now !== was) {
      pause(now);
      for (const listener of listeners) listener(now);
    }
    if (!isOwed || now || holds.pointer) return;
    isOwed = false;
    end();
  }

  return {
    /** Another banner is asked for: what was owed, or said, was of the one before. */
    leave() {
      isOwed = false;
      hold({ frameFocus: false });
      quiet();
    },
    shown() {
      isOwed = false;
      shownAt = performance.now();
      if (heldAt !== undefined) heldAt = shownAt;
      told = { ms: 0, at: 0 };
      if (turnsByItself()) fill(0, MINIMUM_MS);
      listenForSilence();
    },
    /** `share` of the banner's run is over, and it needs `ms` more; 0: it stands still. */
    progress(share: number, ms: number) {
      const shown = shownFor();
      told = { ms, at: shown };
      const rest = MINIMUM_MS - shown;
      if (rest > 0 && (share >= 1 || (ms > 0 && rest > ms))) fill(shown / MINIMUM_MS, rest);
      else fill(share, ms);
      listenForSilence();
    },
    done: end,
    hold,
    isHeld,
    onHold(listener: (held: boolean) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    quiet,
  };
}

export type Turns = ReturnType<typeof createTurns>;
