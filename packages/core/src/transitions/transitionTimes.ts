import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Where a film says nothing else. */
const USUAL: Seconds = 0.8;
/** Times in films are rounded, each by itself. */
const TOLERANCE: Seconds = 0.02;

/** Whether one clip follows the other without a gap. */
export const meets = (end: Seconds, start: Seconds): boolean => Math.abs(end - start) <= TOLERANCE;

/** Never longer than half of the shorter clip, so that each is also seen by itself. */
export function transitionSeconds(wanted: number | null | undefined, ...clips: readonly Seconds[]): Seconds {
  return Math.min(wanted && wanted > 0 ? wanted : USUAL, ...clips.map((seconds) => seconds / 2));
}
