import { CANONICAL_FRAMES_PER_SECOND } from '@vantora/core/marks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { KeyboardEvent } from 'react';

/** Where a key takes the playhead: a frame, with Shift as far as `skip`, or to an end. Null for a key that does not. */
export function stepTimeForKey(
  { key, shiftKey }: Pick<KeyboardEvent, 'key' | 'shiftKey'>,
  time: Seconds,
  duration: Seconds,
  skip: Seconds = 1,
): Seconds | null {
  const step = shiftKey ? skip : 1 / CANONICAL_FRAMES_PER_SECOND;
  const wanted = { ArrowLeft: time - step, ArrowRight: time + step, Home: 0, End: duration }[key];
  return wanted === undefined ? null : Math.min(Math.max(wanted, 0), duration);
}
