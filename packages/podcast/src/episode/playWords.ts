/*
 * Moves words from the recording's clock to the episode's by one walk over words and kept ranges
 * together. Both must be in order of time, and the counts returned tell what became of the words.
 */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';

/** The words that the episode plays, where it plays them. Half of a word is understood; less of it is gone. */
export function playWords(
  words: readonly RecordedWord[],
  keep: readonly RecordingSpan[],
): { words: EpisodeWord[]; in: number; kept: number; dropped: number; clamped: number } {
  // Episode time played before each range: ranges 0–10 and 15–20 give 0, 10, 15, so a word at 16
  // plays from 11.
  const before = [0];
  for (const { start, end } of keep) before.push(before.at(-1)! + end - start);
  const played: EpisodeWord[] = [];
  let [first, clamped] = [0, 0];
  for (const { text, start, end, seat, src, index, id } of words) {
    while (first < keep.length && keep[first]!.end <= start) first += 1;
    for (let at = first; at < keep.length && keep[at]!.start < end; at += 1) {
      const range = keep[at]!;
      const [from, to] = [Math.max(start, range.start), Math.min(end, range.end)];
      // With 0.2 of 0.6 seconds inside, a word is not placed here, but a later range may still
      // hold half.
      if (to - from < (end - start) / 2) continue;
      if (from > start || to < end) clamped += 1;
      played.push({
        text,
        start: roundTime(before[at]! + from - range.start),
        end: roundTime(before[at]! + to - range.start),
        ...(seat !== undefined && { seat }),
        ...(src !== undefined && { src }),
        ...(index !== undefined && { index }),
        ...(id !== undefined && { id }),
      });
      // A word cut in two equal halves would otherwise play twice.
      break;
    }
  }
  return { words: played, in: words.length, kept: played.length, dropped: words.length - played.length, clamped };
}
