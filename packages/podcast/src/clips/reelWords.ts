/*
 * Draws a short title and one telling word from a list of words, giving null for either where
 * nothing usable is left.
 */
import { stopWords } from './clipWords.data.ts';

const [mostWords, fewestWords] = [10, 4];
const bare = (text: string) => text.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '');

/** A title out of the first words, and the one that says most. */
export function reelWords(words: readonly { text: string }[]): { title: string | null; word: string | null } {
  const texts = words.map(({ text }) => text.trim()).filter(Boolean);
  const first = texts.slice(0, mostWords);
  // A title may stop at a sentence end from the fourth word on: “Yes. We sold it. Then” becomes
  // “Yes. We sold it”.
  const ends = first.findIndex((text, at) => at >= fewestWords - 1 && /[.?!…]$/.test(text));
  const title = bare(first.slice(0, ends < 0 ? mostWords : ends + 1).join(' '));

  const plain = texts.map(bare).filter(Boolean);
  const says = (text: string) => !stopWords.has(text.toLowerCase().replace('’', "'"));
  // A number wins, then a capitalised word after the first, then the longest; ties go to the
  // earlier.
  const word =
    plain.find((text) => /\d/.test(text)) ??
    plain.slice(1).find((text) => /^\p{Lu}/u.test(text) && text !== 'I' && says(text)) ??
    plain
      .filter((text) => text.length >= 4 && says(text))
      .reduce<string | undefined>((best, text) => (best && best.length >= text.length ? best : text), undefined);
  return { title: title || null, word: word ?? null };
}
