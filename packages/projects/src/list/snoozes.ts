/*
 * Keeps each sleeping project's wake time in its record, and one timer for the earliest of them.
 * `snooze` writes the record, arms the timer anew and then calls `onChange`. Creating the snoozes
 * starts no timer, so times stored earlier count only once `arm` is called.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import type { Recents } from './recents.ts';

const longestMs = 365 * 24 * 60 * 60 * 1000;
/** Timers take no more. */
const longestTimerMs = 2 ** 31 - 1;

/** Projects that sleep until a chosen time. Whoever shows them hears when one falls asleep or wakes. */
export function createSnoozes(recents: Recents, onChange: () => void) {
  let wake: NodeJS.Timeout | undefined;

  async function arm() {
    clearTimeout(wake);
    const now = Date.now();
    const times = (await recents.read()).map(({ snoozedUntil = 0 }) => snoozedUntil).filter((until) => until > now);
    if (!times.length) return;
    const ring = () => {
      onChange();
      void arm();
    };
    // A wait beyond about 24.8 days rings early: `onChange` is called though nobody woke, and
    // `arm` waits for the rest. `unref` lets the process end meanwhile.
    wake = setTimeout(ring, Math.min(Math.min(...times) - now, longestTimerMs)).unref();
  }

  return {
    arm,
    /** Null wakes the project. */
    async snooze(path: string, until: Epoch | null, now = Date.now()): Promise<void> {
      if (until !== null && !(Number.isFinite(until) && until > now && until - now <= longestMs)) {
        throw new Refusal('Choose a time in the future.');
      }
      await recents.changeRecord(path, ({ snoozedUntil: _before, ...record }) => ({
        ...record,
        ...(until !== null && { snoozedUntil: until }),
      }));
      await arm();
      onChange();
    },
    stop: () => clearTimeout(wake),
  };
}
