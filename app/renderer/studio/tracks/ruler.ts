/*
 * Works out which times a ruler labels and marks at a given zoom, and writes those labels. The
 * interval that rulerTicks returns is the one to hand to formatRulerTime, as it decides how finely
 * a time is written.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Seconds between two labels, and into how many parts the marks divide them. */
const steps: readonly [interval: Seconds, parts: number][] = [
  [0.1, 3],
  [0.2, 6],
  [0.5, 5],
  [1, 5],
  [2, 4],
  [5, 5],
  [10, 5],
  [15, 3],
  [30, 6],
  [60, 6],
  [120, 4],
  [300, 5],
  [600, 5],
  [1800, 6],
  [3600, 6],
];
/** Pixels that a label needs. */
const LABEL_ROOM = 64;
const MOST_TICKS = 2_000;

export interface RulerTicks {
  /** Seconds between two labels. */
  interval: Seconds;
  major: Seconds[];
  minor: Seconds[];
}

export function rulerTicks(pixelsPerSecond: number, from: Seconds, to: Seconds): RulerTicks {
  // At 20 pixels a second, 2 seconds give 40 pixels and 5 give 100, so labels stand 5 seconds
  // apart with a mark each second. Zoomed out beyond the last step, the hour stays.
  const [interval, parts] = steps.find(([seconds]) => seconds * pixelsPerSecond >= LABEL_ROOM) ?? steps.at(-1)!;
  const major: Seconds[] = [];
  const minor: Seconds[] = [];
  if (!(pixelsPerSecond > 0) || !Number.isFinite(to)) return { interval, major, minor };
  // Starts at the label at or before `from`, so that marks between it and the first visible label
  // are found. Multiplying `at` keeps rounding from adding up.
  for (let at = Math.max(0, Math.floor(from / interval)); major.length < MOST_TICKS; at += 1) {
    const time = at * interval;
    if (time > to + 0.001) break;
    if (time >= from - 0.001) major.push(time);
    for (let part = 1; part < parts && minor.length < MOST_TICKS; part += 1) {
      const between = time + (interval * part) / parts;
      if (between >= from && between <= to) minor.push(between);
    }
  }
  return { interval, major, minor };
}

export function formatRulerTime(time: Seconds, interval: Seconds): string {
  return filmTime(time, interval < 1 ? 1 : 0);
}
