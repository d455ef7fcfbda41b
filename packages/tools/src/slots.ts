import { Refusal } from '@vantora/studio-contracts/refusal.ts';

class Busy extends Refusal {
  override name = 'BusyError';
}

/** Lets `size` pieces of work run at once. `onWait` hears of each that had to wait, and whether it gave up. */
export function createSlots(size: number, onWait?: (waitedMs: number, refused: boolean) => void) {
  const waiting = new Set<() => void>();
  let running = 0;

  function take(signal: AbortSignal, waitMs: number): Promise<void> | undefined {
    signal.throwIfAborted();
    if (running < size) {
      running++;
      return undefined;
    }
    const began = performance.now();
    return new Promise((taken, fail) => {
      const leave = (refused?: boolean) => {
        waiting.delete(handed);
        clearTimeout(limit);
        signal.removeEventListener('abort', stopped);
        if (refused !== undefined) onWait?.(Math.round(performance.now() - began), refused);
      };
      function handed() {
        leave(false);
        taken();
      }
      function stopped() {
        leave();
        fail(signal.reason as Error);
      }
      function giveUp() {
        leave(true);
        fail(new Busy(`Busy: ${running} checks running, try again in a moment.`));
      }
      const limit = Number.isFinite(waitMs) ? setTimeout(giveUp, waitMs) : undefined;
      signal.addEventListener('abort', stopped);
      waiting.add(handed);
    });
  }

  return {
    /** In the order of asking. */
    async withSlot<Result>(signal: AbortSignal, waitMs: number, work: () => Promise<Result>): Promise<Result> {
      await take(signal, waitMs);
      try {
        return await work();
      } finally {
        const [next] = waiting;
        if (next) next();
        else running--;
      }
    },
  };
}
