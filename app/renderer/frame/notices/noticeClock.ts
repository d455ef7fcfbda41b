/**
 * Counts down the time of each notice and calls `onEnd` with its id when it runs out. A countdown
 * runs while the clock is not held and the notice is not queued. `leftMs` is brought up to date at
 * a pause, and `since` has meaning only while `timeout` is set.
 */
interface Timer {
  leftMs: number;
  since: number;
  queued: boolean;
  timeout?: ReturnType<typeof setTimeout> | undefined;
}

/** One timer for each notice; a waiting or held one keeps the time it had left. */
export function createNoticeClock(onEnd: (id: number) => void) {
  const timers = new Map<number, Timer>();
  let held = false;

  function arm(id: number, timer: Timer) {
    if (held || timer.queued || timer.timeout) return;
    timer.since = Date.now();
    timer.timeout = setTimeout(() => {
      timers.delete(id);
      onEnd(id);
    }, timer.leftMs);
  }

  function pause(timer: Timer) {
    if (!timer.timeout) return;
    clearTimeout(timer.timeout);
    timer.timeout = undefined;
    // A notice of 6000 ms paused after 2500 goes on later with 3500.
    timer.leftMs -= Date.now() - timer.since;
  }

  return {
    start(id: number, ms: number) {
      // A repeated start keeps the time that is left; `ms` counts for a new id only.
      const timer = timers.get(id) ?? { leftMs: ms, since: 0, queued: false };
      timers.set(id, timer);
      timer.queued = false;
      arm(id, timer);
    },
    queue(id: number) {
      const timer = timers.get(id);
      if (!timer) return;
      pause(timer);
      timer.queued = true;
    },
    stop(id: number) {
      clearTimeout(timers.get(id)?.timeout);
      timers.delete(id);
    },
    hold(on: boolean) {
      if (on === held) return;
      held = on;
      for (const [id, timer] of timers) {
        if (on) pause(timer);
        else arm(id, timer);
      }
    },
  };
}
