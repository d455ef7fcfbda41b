/** Where a cut is best made: recognisers hear words, not the breath before them and the room behind. */
import type { CutSound } from '@vantora/core/words/cutWords.ts';
import type { PlayingClip } from '@vantora/core/words/playingClips.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT, SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { binSeconds, levelAt, type LevelBins } from '../sound/levelBins.ts';

/** How far a cut may move to be made in silence. */
export const usualReach: Seconds = 0.22;
const usualSteps = Math.round(usualReach / binSeconds);

interface Edge {
  at: Seconds;
  fade: Seconds;
  quiet: boolean;
}

/** The first quiet moment from `at` on, backwards or forwards; without one, the quietest near it. */
function findQuietEdge(
  levels: LevelBins,
  at: Seconds,
  { direction, limit, reach = usualReach }: { direction: -1 | 1; limit: Seconds; reach?: Seconds },
): Edge {
  const { peaks, threshold, reliable } = levels;
  const first = direction < 0 ? Math.floor(at / binSeconds + 1e-9) : Math.ceil(at / binSeconds - 1e-9);
  const steps = Math.min(Math.round(reach / binSeconds), peaks.length);
  let lowest: { here: Seconds; peak: number } | undefined;
  for (let step = 0; step <= steps; step++) {
    const bin = first + step * direction;
    const place = bin * binSeconds;
    const isBeyond = direction < 0 ? place < limit - 1e-9 : place > limit + 1e-9;
    // The moment itself may always be taken, wherever its bin begins.
    if ((isBeyond && step > 0) || bin < 0 || bin >= peaks.length) continue;
    const here = isBeyond ? at : place;
    if (reliable && levelAt(levels, bin) < threshold) return { at: here, fade: SEAM_FADES.quiet, quiet: true };
    if (step < usualSteps && (!lowest || peaks[bin]! < lowest.peak)) lowest = { here, peak: peaks[bin]! };
  }
  return { at: lowest?.here ?? at, fade: SEAM_FADES.loud, quiet: false };
}

/** No cut reaches into the words beside it, nor leaves a scrap of a clip. */
export function searchLimits(
  { from, to }: { from: Seconds; to: Seconds },
  words: readonly Span[],
  clips: readonly Pick<PlayingClip, 'from' | 'playsTo' | 'rate'>[],
): { before: Seconds; after: Seconds } {
  // A word that meets the cut counts as beside it, also where it is heard or rounded to end a little later.
  const ends = words.filter(({ end }) => end <= from + SNAP_S).map(({ end }) => Math.min(end, from));
  const starts = words.filter(({ start }) => start >= to - SNAP_S).map(({ start }) => Math.max(start, to));
  let before = Math.max(0, ...ends);
  let after = Math.min(Infinity, ...starts);
  for (const clip of clips) {
    const margin = 0.03 * clip.rate + 0.005;
    const plays = (second: Seconds) => clip.from <= second + SAME_MOMENT && clip.playsTo >= second - SAME_MOMENT;
    if (plays(from)) before = Math.max(before, Math.min(from, clip.from + margin));
    if (plays(to)) after = Math.min(after, Math.max(to, clip.playsTo - margin));
  }
  return { before, after };
}

/** The middle of the longest silence, so that nothing of a word is in what is laid over a join. */
function quietMoment(levels: LevelBins, seconds: Seconds): Seconds | undefined {
  if (!levels.reliable) return undefined;
  let [best, begun] = [{ from: 0, length: 0 }, -1];
  for (let bin = 0; bin <= levels.peaks.length; bin++) {
    const isQuiet = bin < levels.peaks.length && levelAt(levels, bin) < levels.threshold;
    if (isQuiet && begun < 0) begun = bin;
    if (isQuiet || begun < 0) continue;
    if (bin - begun > best.length) best = { from: begun, length: bin - begun };
    begun = -1;
  }
  const middle = (best.from + best.length / 2) * binSeconds - seconds / 2;
  return best.length * binSeconds > seconds * 2 ? Math.round(middle * 1000) / 1000 : undefined;
}

interface RefinedCut {
  from: Seconds;
  to: Seconds;
  sound: CutSound;
  /** Both ends lie in silence. */
  isClean: boolean;
}

export function refineCut(
  levels: LevelBins,
  { from, to, reach, hasTone }: { from: Seconds; to: Seconds; reach: Seconds; hasTone: boolean },
  { before, after }: { before: Seconds; after: Seconds },
): RefinedCut {
  const start = findQuietEdge(levels, from, { direction: -1, limit: before, reach });
  const end = findQuietEdge(levels, to, { direction: 1, limit: after, reach });
  const quietAt = hasTone ? quietMoment(levels, start.fade + end.fade) : undefined;
  return {
    from: Math.min(start.at, from),
    to: Math.max(end.at, to),
    sound: { fades: [start.fade, end.fade], ...(quietAt !== undefined && { quietAt }) },
    isClean: start.quiet && end.quiet,
  };
}
