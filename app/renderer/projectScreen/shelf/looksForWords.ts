import { holdsAny } from '@vantora/core/fonts/usedCharacters.ts';
import type { CaptionLook } from '@vantora/studio-contracts/bridge/areas/captions.ts';

/** Letters that not every font has, each with a word in which it is said. */
export type RareLetters = ReadonlyMap<number, string>;

const MOST_EXAMPLES = 3;
/** Enough to tell which fonts can write a language of thousands of signs. */
const MOST_LETTERS = 64;

export function rareLettersIn(words: readonly string[]): RareLetters {
  const rare = new Map<number, string>();
  for (const word of words) {
    if (rare.size >= MOST_LETTERS) break;
    for (const [letter] of word.matchAll(/\p{L}/gu)) {
      const point = letter.codePointAt(0)!;
      if (point > 0xff && !rare.has(point)) rare.set(point, word.replaceAll(/^[^\p{L}]+|[^\p{L}\p{M}]+$/gu, ''));
    }
  }
  return rare;
}

/**
 * The looks whose own font can write what is said, and what is to be said of the others. Where none can, another font
 * helps out in all of them. `kept`: ids of looks that are shown in any case.
 */
export function looksForWords(
  looks: readonly CaptionLook[],
  said: RareLetters,
  kept: readonly (string | undefined)[],
): { shown: readonly CaptionLook[]; note?: string } {
  const lackedBy = ({ own: { characters } }: CaptionLook) =>
    characters === undefined ? [] : [...said].flatMap(([point, word]) => (holdsAny(characters, [point]) ? [] : [word]));
  const lacking = looks.filter((look) => lackedBy(look).length > 0);
  const examples = [...new Set(lacking.flatMap(lackedBy))].slice(0, MOST_EXAMPLES).map((word) => `“${word}”`);
  if (lacking.length === 0) return { shown: looks };
  if (lacking.length === looks.length)
    return {
      shown: looks,
      note: `No style has letters of its own for ${examples.join(', ')}. Another font writes them.`,
    };
  const hidden = lacking.filter(({ id }) => !kept.includes(id));
  const [count, whose] =
    hidden.length === 1 ? ['1 style is', 'Its font has'] : [`${hidden.length} styles are`, 'Their fonts have'];
  return {
    shown: looks.filter((look) => !hidden.includes(look)),
    ...(hidden.length > 0 && { note: `${count} hidden. ${whose} no letters for ${examples.join(', ')}.` }),
  };
}
