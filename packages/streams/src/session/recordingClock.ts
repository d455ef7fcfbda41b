import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';

/** When a recording runs. It stands still while it is paused, and the clocks of people and their chat do not. */
export interface RecordingClock {
  start: Epoch;
  /** The last one may go on. */
  pauses: { from: Epoch; to?: Epoch }[];
}

/** Nothing before the recording, and while it is paused: what is written then belongs to no second of it. */
export function secondsAt({ pauses, start }: RecordingClock, at: Epoch): Seconds | undefined {
  if (at < start || pauses.some(({ from, to = Infinity }) => at >= from && at < to)) return undefined;
  const paused = pauses.reduce((sum, { from, to = from }) => sum + (to <= at ? to - from : 0), 0);
  return (at - start - paused) / 1000;
}

export function wallAt({ pauses, start }: RecordingClock, seconds: Seconds): Epoch {
  let at = start + seconds * 1000;
  for (const { from, to = from } of pauses) if (from <= at) at += to - from;
  return at;
}
