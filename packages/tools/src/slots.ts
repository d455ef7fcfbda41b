import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';

class Busy extends Refusal {
  override name = 'BusyError';
}

/** Lets `size` checks run at once. `onWait` hears of each that had to wait, and whether it gave up. */
export function createCheckSlots(size: number, onWait?: (waitedMs: number, refused: boolean) => void) {
  const inSlot = createSlots(size);
  return {
    /** In the order of asking; refused after `waitMs`. */
    withSlot<Result>(signal: AbortSignal, waitMs: number, work: () => Promise<Result>): Promise<Result> {
      const began = performance.now();
      const patience = new AbortController();
      const tell = (refused: boolean) => onWait?.(Math.round(performance.now() - began), refused);
      let [hasBegun, isWaiting] = [false, false];
      let limit: NodeJS.Timeout | undefined;
      const begin = () => {
        hasBegun = true;
        clearTimeout(limit);
        if (isWaiting) tell(false);
        return work();
      };
      const ended = inSlot(begin, { signal: AbortSignal.any([signal, patience.signal]) });
      // A free slot is taken at once.
      isWaiting = !hasBegun;
      const giveUp = () => {
        tell(true);
        patience.abort(new Busy(`Busy: ${size} checks running, try again in a moment.`));
      };
      if (isWaiting && Number.isFinite(waitMs)) limit = setTimeout(giveUp, waitMs);
      return ended.finally(() => clearTimeout(limit));
    },
  };
}
