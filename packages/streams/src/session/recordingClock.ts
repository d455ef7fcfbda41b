import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';

/** When a recording runs. It stands still while it is paused, and the clocks of people and their chat do not. */
export interface RecordingClock {
  start: Epoch;
  /** The last one may go on. */
  pauses: { from: Epoch; to?: Epoch }[];
}

/** How long it is by then. */
export function lengthAt({ pauses, start }: RecordingClock, at: Epoch): Seconds {
  const paused = pauses.reduce((sum, { from, to = Infinity }) => sum + Math.max(0, Math.min(at, to) - from), 0);
  return (at - start - paused) / 1000;
}

/** Nothing before the recording, and while it is paused: what is written then belongs to no second of it. */
export function secondsAt(clock: RecordingClock, at: Epoch): Seconds | undefined {
  const isPaused = clock.pauses.some(({ from, to = Infinity }) => at >= from && at < to);
  return at < clock.start || isPaused ? undefined : lengthAt(clock, at);
}

export function wallAt({ pauses, start }: RecordingClock, seconds: Seconds): Epoch {
  let at = start + seconds * 1000;
  for (const { from, to = from } of pauses) if (from <= at) at += to - from;
  return at;
}
