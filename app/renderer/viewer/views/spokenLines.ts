import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';

/** Seconds of silence that begin a new line, and words after which one ends in any case. */
const [PAUSE, LONGEST] = [1.5, 40];

export interface SpokenLine {
  /** The place of its first word among all. */
  from: number;
  words: readonly TranscriptWord[];
}

/** Sentence by sentence, as one looks for a place in a recording. Very short ones share a line. */
export function spokenLines(words: readonly TranscriptWord[]): SpokenLine[] {
  const lines: (SpokenLine & { words: TranscriptWord[] })[] = [];
  for (const [at, word] of words.entries()) {
    const line = lines.at(-1);
    const last = line?.words.at(-1);
    const isOver =
      !last ||
      last.speaker !== word.speaker ||
      word.start - last.end > PAUSE ||
      line!.words.length >= LONGEST ||
      (line!.words.length > 3 && /[.!?…]["”’)]?$/.test(last.text));
    if (isOver) lines.push({ from: at, words: [word] });
    else line!.words.push(word);
  }
  return lines;
}

/** The place of the word that is heard at a moment; -1 in a silence. */
export function wordAt(words: readonly TranscriptWord[], time: number): number {
  const at = words.findLastIndex(({ start }) => start <= time + 0.001);
  return at >= 0 && time < words[at]!.end + 0.35 ? at : -1;
}
