import type { SoundLevels } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Over full scale: what comes out is cut off, or the whole mix is lowered for it. A little more is rounding. */
const LIMIT = 1.001;

interface Loudness {
  /** Shares of the clip's length. */
  runs: { from: number; to: number }[];
  /** Decibels over full scale; null where nothing is too loud. */
  peak: number | null;
}

/** Where a clip is too loud at its volume. */
export function findLoudRuns(
  { bins, binSeconds }: SoundLevels,
  { from, seconds }: { from: Seconds; seconds: Seconds },
  gain: number,
): Loudness {
  const runs: Loudness['runs'] = [];
  let loudest = 0;
  if (!(seconds > 0 && binSeconds > 0 && gain > 0)) return { runs, peak: null };
  const share = (bin: number) => Math.min(1, Math.max(0, (bin * binSeconds - from) / seconds));
  const last = Math.min(bins.length, Math.ceil((from + seconds) / binSeconds));
  for (let bin = Math.max(0, Math.floor(from / binSeconds)); bin < last; bin += 1) {
    const level = bins[bin]! * gain;
    if (level < LIMIT) continue;
    loudest = Math.max(loudest, level);
    const run = runs.at(-1);
    if (run && run.to >= share(bin)) run.to = share(bin + 1);
    else runs.push({ from: share(bin), to: share(bin + 1) });
  }
  return { runs, peak: runs.length > 0 ? 20 * Math.log10(loudest) : null };
}
