import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow, EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';

const shortest: Seconds = 0.02;
/** How far a word may reach out of a clip that still says it. */
const margin: Seconds = 0.05;

/** What of the rows a stretch plays, on its own clock. A blended cut stays only where it is whole. */
export function rowsIn(rows: readonly EpisodeRow[], { end, start }: EpisodeSpan): EpisodeRow[] {
  return rows.flatMap((row): EpisodeRow[] => {
    const [from, to] = [Math.max(start, row.start), Math.min(end, row.start + row.duration)];
    const [skipped, left] = [from - row.start, row.start + row.duration - to];
    if (to - from < shortest || (row.join !== undefined && skipped + left > shortest)) return [];
    const fade = Math.min(SEAM_FADES.loud, (to - from) / 2);
    const isSound = row.kind === 'audio';
    return [
      {
        ...row,
        start: roundTime(from - start),
        duration: roundTime(to - from),
        mediaStart: roundTime(row.mediaStart + skipped),
        ...(isSound && skipped > 0 && { fadeIn: fade }),
        ...(isSound && left > 0 && { fadeOut: fade }),
      },
    ];
  });
}

export const wordsIn = (words: readonly EpisodeWord[], { end, start }: EpisodeSpan): EpisodeWord[] =>
  words
    .filter((word) => word.start >= start - margin && word.end <= end + margin)
    .map((word) => ({
      ...word,
      start: roundTime(Math.max(0, word.start - start)),
      end: roundTime(Math.min(end, word.end) - start),
    }));
