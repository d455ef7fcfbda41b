import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { z } from 'zod';

type Word = Omit<TranscriptWord, 'id'>;

/** A word as services and programs write it. */
export const looseWord = z.object({
  word: z.string().optional(),
  text: z.string().optional(),
  start: z.number(),
  end: z.number(),
  speaker: z.string().nullish(),
});
export type LooseWord = z.infer<typeof looseWord>;

export interface Segment {
  text?: string | undefined;
  start?: Seconds | undefined;
  end?: Seconds | undefined;
  speaker?: string | null | undefined;
  words?: readonly LooseWord[] | undefined;
}

/** The words of all segments. One that has a text alone has it spread over its time. */
export function wordsOfSegments(segments: readonly Segment[]): Word[] {
  return segments.flatMap(({ text = '', start, end, speaker, words }) => {
    if (words?.length)
      return words.map((word) => {
        const voice = word.speaker ?? speaker;
        const said = (word.text ?? word.word ?? '').trim();
        return { text: said, start: word.start, end: word.end, ...(voice && { speaker: voice }) };
      });
    if (start === undefined || end === undefined) return [];
    return spreadTextOverWords([], text, start, end).map((word) => ({ ...word, ...(speaker && { speaker }) }));
  });
}

/**
 * A text in the place of words: as many words take over each one's time, others share the whole by their letters. `from`
 * and `to` count where there was no word.
 */
export function spreadTextOverWords(replaced: readonly Word[], text: string, from: Seconds, to: Seconds): Word[] {
  const pieces = text.split(/\s+/).filter(Boolean);
  const voiceOf = (word: Word | undefined) => (word?.speaker === undefined ? {} : { speaker: word.speaker });
  if (pieces.length === replaced.length)
    return pieces.map((piece, at) => {
      const { start, end } = replaced[at]!;
      return { text: piece, start, end, ...voiceOf(replaced[at]) };
    });
  const start = replaced[0]?.start ?? from;
  const length = (replaced.at(-1)?.end ?? to) - start;
  const letters = pieces.reduce((sum, piece) => sum + piece.length, 0);
  let said = 0;
  return pieces.map((piece) => {
    const begin = start + (length * said) / letters;
    said += piece.length;
    return { text: piece, start: begin, end: start + (length * said) / letters, ...voiceOf(replaced[0]) };
  });
}
