/*
 * Holds the skip length as one whole number between 1 and 30, in a store that components and plain
 * code both read. It starts from localStorage, and every value passes through `within` on its way
 * in.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

const place = 'vna-skip-seconds';
export const SKIPS = { least: 1, most: 30 };

/** How far a skip goes, on this computer. */
const useSkip = create<{ seconds: Seconds }>(() => ({ seconds: within(Number(localStorage.getItem(place))) }));

// Browsers send this event to the other windows of the origin, so the writing window has to set
// its own store.
window.addEventListener('storage', ({ key, newValue }) => {
  if (key === place) useSkip.setState({ seconds: within(Number(newValue)) });
});

export const skipSeconds = (): Seconds => useSkip.getState().seconds;

export const useSkipSeconds = (): Seconds => useSkip(({ seconds }) => seconds);

export function setSkipSeconds(wanted: Seconds): void {
  const seconds = within(wanted);
  // Set before the write, so a full or blocked storage still leaves the new length working here.
  useSkip.setState({ seconds });
  try {
    localStorage.setItem(place, String(seconds));
  } catch (failure) {
    console.warn('[skip] kept for this window only', failure);
  }
}

function within(seconds: number): Seconds {
  // A missing entry gives 0 and unreadable text NaN, and both fall to 1; 12.6 becomes 13, and 45
  // becomes 30.
  return Math.min(Math.max(Math.round(seconds) || SKIPS.least, SKIPS.least), SKIPS.most);
}
