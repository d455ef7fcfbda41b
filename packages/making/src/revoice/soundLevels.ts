import { mixEnergies } from '@vantora/words/sound/energies.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';

const rate = 16_000;
const step: Seconds = 0.05;
/** So far from any words nothing of them is heard. */
const away: Seconds = 0.3;
/** Fewer quiet moments say nothing. */
const fewest = 10;
/** What lies so far below the words is not missed under them. */
const inaudible = 24;

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1]!;

/** Whether more than words is heard while somebody speaks: music, a street. `turns`: when anybody does. */
export async function hasGround(file: string, turns: readonly Span[], signal: AbortSignal): Promise<boolean> {
  const { energies } = await mixEnergies([file], [rate * step], { sr: rate, signal });
  const levels = [...energies[0]!];
  const isIn = (at: number, by: Seconds) =>
    turns.some(({ end, start }) => at * step > start - by && at * step < end + by);
  const spoken = levels.filter((_, at) => isIn(at, 0));
  const quiet = levels.filter((_, at) => !isIn(at, away));
  // Who never pauses for long does so between words.
  const ground =
    quiet.length >= fewest
      ? median(quiet)
      : levels.toSorted((one, other) => one - other)[Math.floor(levels.length / 20)]!;
  // Natural logarithms of a power.
  return (median(spoken) - ground) * (10 / Math.LN10) < inaudible;
}
