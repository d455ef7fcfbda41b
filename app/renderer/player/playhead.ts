import { createTransportClock } from '@vantora/core/runtime/transportClock.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createListeners } from './listeners.ts';

/** A report this far from the shown time is a jump, not a drift. Seconds. */
const JUMP = 0.25;
/** Without a report for this long the film has stopped somewhere on its way. Milliseconds. */
const LONGEST_SILENCE = 1_000;

/** Where the film is. The frame reports some twelve times a second; between its reports the time runs on here. */
export function createPlayhead() {
  const clock = createTransportClock();
  const listeners = createListeners<[time: Seconds]>();
  let shown: Seconds = 0;
  let running = false;
  let reported: Seconds | undefined;
  let reportedAt = 0;
  let request = 0;

  const tell = () => listeners.tell(shown);
  const tick = () => {
    if (performance.now() - reportedAt > LONGEST_SILENCE) running = false;
    else request = requestAnimationFrame(tick);
    shown = clock.seconds();
    tell();
  };

  return {
    time: () => (running ? clock.seconds() : shown),
    /** `rate` 0: standing still there. Answers whether the film moves. */
    place(time: Seconds, rate: number): boolean {
      // A film that waits for its files plays and stands still.
      const moves = rate > 0 && time !== reported;
      reported = time;
      reportedAt = performance.now();
      if (running && moves && Math.abs(clock.seconds() - time) < JUMP) {
        clock.leanTowards(time);
        return true;
      }
      cancelAnimationFrame(request);
      running = moves;
      shown = time;
      if (running) {
        clock.start(time, rate);
        request = requestAnimationFrame(tick);
      }
      tell();
      return moves;
    },
    /** Called with every frame while the film plays, and at each jump. Returns its stop. */
    follow(listener: (time: Seconds) => void): () => void {
      listener(shown);
      return listeners.add(listener);
    },
    stop() {
      cancelAnimationFrame(request);
      running = false;
    },
  };
}
