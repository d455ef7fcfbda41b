/*
 * Keeps the current time in state; the interval is cleared on unmount, so no timer outlives its
 * component.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';

/** Draws anew once a second. */
export function useNow(): Epoch {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const clock = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(clock);
  }, []);
  return now;
}
