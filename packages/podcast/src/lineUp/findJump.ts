/*
 * Narrows down where a recording jumped, by listening on both sides. `sharpenJumps` halves the
 * time between the two hits around a jump and asks `fits` which offset suits the middle;
 * `bestPlace` can answer that by correlating a short window at each offered place.
 */
import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import { correlate } from './correlate.ts';
import type { FittedClock } from './fitClock.ts';
import { type HeardSound, soundRate } from './hearSound.ts';

const window: FileSeconds = 1.5;
const closeEnough: FileSeconds = 0.1;
/**
 * In samples: 32, or 4 ms to either side.
 */
const near = 0.004 * soundRate;

/** Hits tell a jump only to some seconds; which side of it a moment belongs to is heard. */
export function sharpenJumps(
  clock: FittedClock,
  hits: readonly { at: FileSeconds }[],
  fits: (at: FileSeconds, offsets: readonly FileSeconds[]) => number,
): FittedClock {
  const stretches = clock.stretches.map((stretch, index) => {
    if (index === 0) return stretch;
    const before = clock.stretches[index - 1]!;
    let [from, to] = [
      hits.findLast(({ at }) => at < stretch.from)?.at ?? stretch.from,
      hits.find(({ at }) => at >= stretch.from)?.at ?? stretch.from,
    ];
    // A gap of 8 s takes seven halvings, down to 0.0625 s.
    while (to - from > closeEnough) {
      const middle = (from + to) / 2;
      const offsets = [before, stretch].map(({ offset }) => offset + clock.drift * middle);
      // Index 0 is the stretch before, so the jump comes later than this moment.
      if (fits(middle, offsets) === 0) from = middle;
      else to = middle;
    }
    return { ...stretch, from: (from + to) / 2 };
  });
  return { ...clock, stretches };
}

/** Which of several places of a moment sounds most alike. */
export function bestPlace(
  whole: HeardSound,
  part: HeardSound,
  at: FileSeconds,
  offsets: readonly FileSeconds[],
): number {
  const first = Math.max(0, Math.round((at - window / 2) * soundRate));
  const heard = part.samples.subarray(first, first + window * soundRate);
  const scores = offsets.map((offset) => {
    const from = Math.max(0, first + Math.round(offset * soundRate) - near);
    const around = whole.samples.subarray(from, from + heard.length + 2 * near);
    const { alike } = correlate(around, heard, { whiten: 0.8 });
    // Only lags within the margin count; a likeness further off would speak for another offset.
    return Math.max(...alike.subarray(0, 2 * near + 1));
  });
  return scores.indexOf(Math.max(...scores));
}
