import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import { mayBeDoubled } from '@vantora/studio-contracts/podcast/talkWords.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';

export interface Spoken extends RecordingSpan {
  text: string;
  seat?: number | null;
  speaker?: string;
}

/** Whoever begins again does it at once. */
const restartGap: Seconds = 0.6;
/** So many words alike in a row are meant. */
const meantRun = 4;
const longestPhrase = 3;
const mostSayings = 3;

/** Also digits: "one one two" is a number. */
const isOftenDoubled = ({ text }: Spoken) => mayBeDoubled.has(plainWord(text)) || /^\d/.test(plainWord(text));

export const isSameVoice = (one: Spoken | undefined, other: Spoken | undefined): boolean =>
  one !== undefined && other !== undefined && one.seat === other.seat && one.speaker === other.speaker;

const isAlike = (one: Spoken | undefined, other: Spoken | undefined): boolean =>
  isSameVoice(one, other) && plainWord(one!.text) === plainWord(other!.text) && plainWord(one!.text) !== '';

/** Whether the phrase at `at` is said again right behind it. */
function isSaidAgain(words: readonly Spoken[], at: number, length: number): boolean {
  for (let word = at; word < at + length; word += 1) if (!isAlike(words[word], words[word + length])) return false;
  return !isSentenceEnd(words[at + length - 1]!);
}

/** A phrase of up to three words that begins at `index` and is said two or three times over: all but its last saying go. */
export function findRestart(words: readonly Spoken[], index: number): { last: number; why: 'restart' } | null {
  let run = 1;
  while (isAlike(words[index], words[index + run])) run += 1;
  if (run >= meantRun) return null;
  for (let length = longestPhrase; length > 0; length -= 1) {
    if (length === 1 && isOftenDoubled(words[index]!)) continue;
    if (index >= length && isSaidAgain(words, index - length, length)) continue;
    let at = index;
    while (isSaidAgain(words, at, length) && words[at + length]!.start - words[at + length - 1]!.end < restartGap)
      at += length;
    const steps = (at - index) / length;
    if (steps > 0 && steps < mostSayings) return { last: at - 1, why: 'restart' };
  }
  return null;
}
