/*
 * Turns selected words into one edit: the unbroken run at their start decides the kind, and the
 * words that this kind would change make up the stretch, the count and the seconds.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { WordEdit, WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { roundTime } from '@vantora/studio-contracts/words/wordTime.ts';

export interface SelectedStretch {
  kind: WordEdit['kind'];
  stretch: WordStretch;
  count: number;
  seconds: Seconds;
}

/**
 * Needs at least one word. The end is the latest of all ends, since the last word need not be the
 * one that ends last.
 */
export const stretchOver = (words: readonly ScriptWord[]): WordStretch => ({
  src: words[0]!.src,
  from: roundTime(words[0]!.source.start),
  to: roundTime(Math.max(...words.map(({ source }) => source.end))),
  text: words.map(({ text }) => text).join(' '),
});

/** What an edit of the selected words is: they come back where all of them are out of the film. */
export function selectionStretch(selected: readonly ScriptWord[], isMuting: boolean): SelectedStretch | null {
  // The run stops at the first word of another recording or with a skipped index: 4, 5, 7 keeps 4
  // and 5.
  const end = selected.findIndex((word, at) => {
    const before = selected[at - 1];
    return before !== undefined && (word.src !== before.src || word.index !== before.index + 1);
  });
  const run = end === -1 ? selected : selected.slice(0, end);
  const isOut = ({ cut, silenced }: ScriptWord) => cut || silenced;
  const kind = isMuting ? 'mute' : run.every(isOut) ? 'restore' : 'cut';
  // Muting passes over words that are cut or silenced already, cutting only over cut ones, so a
  // silenced word can still be cut.
  const taken = kind === 'restore' ? run : run.filter((word) => !(kind === 'mute' ? isOut(word) : word.cut));
  if (taken.length === 0) return null;
  // Only the words' own lengths are added, without the pauses between them.
  const seconds = taken.reduce((sum, { source }) => sum + source.end - source.start, 0);
  return { kind, stretch: stretchOver(taken), count: taken.length, seconds };
}
