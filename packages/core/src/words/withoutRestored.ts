import type { CutSummary } from '@vantora/studio-contracts/words/transcript.ts';
import type { WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';

/** Seconds: less than this is no part of a cut. */
const SLIVER = 0.01;

/**
 * What is left of a film's cuts when a stretch has been put back in some takes, given by their ids. The other takes keep
 * the whole cut, these what lies before and behind the stretch. How long each part is has to be worked out anew.
 */
export function withoutRestored(
  cuts: readonly CutSummary[],
  { src, from, to }: Pick<WordStretch, 'src' | 'from' | 'to'>,
  restored: ReadonlySet<string>,
): CutSummary[] {
  return cuts.flatMap((cut) => {
    const picked = cut.takes.filter((take) => restored.has(take.slice(take.indexOf('#') + 1)));
    if (cut.src !== src || cut.to <= from + SLIVER || cut.from >= to - SLIVER || picked.length === 0) return [cut];
    const others = cut.takes.filter((take) => !picked.includes(take));
    return [
      ...(others.length > 0 ? [{ takes: others }] : []),
      ...(cut.from < from - SLIVER ? [{ takes: picked, to: from }] : []),
      ...(cut.to > to + SLIVER ? [{ takes: picked, from: to }] : []),
    ].map((part) => ({ ...cut, ...part, seconds: null }));
  });
}
