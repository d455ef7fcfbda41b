import { createTransportClock } from '@vantora/core/runtime/transportClock.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** A report this far from the shown time is a jump, not a drift. Seconds. */
const JUMP = 0.25;

/** Where the film is. The frame reports some twelve times a second; between its reports the time runs on here. */
export function createPlayhead() {
  const clock = createTransportClock();
  const listeners = new Set<(time: Seconds) => void>();
  let shown: Seconds = 0;
  let running = false;
  let reported: Seconds | undefined;
  let request = 0;

  const tell = () => {
    for (const listener of listeners) listener(shown);
  };
  const tick = () => {
    request = requestAnimationFrame(tick);
    shown = clock.seconds();
    tell();
  };

  return {
    time: () => (running ? clock.seconds() : shown),
    /** `rate` 0: standing still there. */
    place(time: Seconds, rate: number) {
      // A film that waits for its files plays and stands still.
      const moves = rate > 0 && time !== reported;
      reported = time;
      if (running && moves && Math.abs(clock.seconds() - time) < JUMP) return clock.leanTowards(time);
      cancelAnimationFrame(request);
      running = moves;
      shown = time;
      if (running) {
        clock.start(time, rate);
        request = requestAnimationFrame(tick);
      }
      tell();
    },
    /** Called with every frame while the film plays, and at each jump. Returns its stop. */
    follow(listener: (time: Seconds) => void): () => void {
      listeners.add(listener);
      listener(shown);
      return () => listeners.delete(listener);
    },
    stop() {
      cancelAnimationFrame(request);
      running = false;
    },
  };
}
