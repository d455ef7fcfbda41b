import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';

/** Ten values a second. */
export const hopSeconds = 0.1;
const windowHops = 40;
const stepHops = 5;
const besideTop = 12;
const leastAlone = [10, 6];

/** Where one microphone is heard, and the others are not. */
export interface SoloPassage {
  start: FileSeconds;
  /** Mean levels in decibels. */
  own: number;
  others: number;
}

/** `levels`: in decibels, a list for each microphone of one recording. Nothing where they are never told apart. */
export function soloPassage(levels: readonly (readonly number[])[], track: number): SoloPassage | null {
  const length = Math.min(...levels.map((of) => of.length));
  const own = levels[track]!.slice(0, length);
  const top = own.toSorted((a, b) => a - b)[Math.floor((length - 1) * 0.9)] ?? 0;
  const windows: SoloPassage[] = [];
  for (let from = 0; from + windowHops <= length; from += stepHops) {
    const mean = (of: readonly number[]) =>
      of.slice(from, from + windowHops).reduce((sum, level) => sum + level, 0) / windowHops;
    const nearTop = own.slice(from, from + windowHops).filter((level) => level > top - besideTop).length;
    const loudness = mean(own);
    if (loudness < top - 6 || nearTop < windowHops * 0.9) continue;
    const others = Math.max(-Infinity, ...levels.filter((_, at) => at !== track).map(mean));
    windows.push({ start: from * hopSeconds, own: loudness, others });
  }
  for (const least of leastAlone) {
    const [best] = windows
      .filter((window) => window.own - window.others >= least)
      .toSorted((a, b) => b.own - b.others - (a.own - a.others) || b.own - a.own || a.start - b.start);
    if (best) return best;
  }
  return null;
}
