/** Sounds that people make while they think. Which language is spoken is not always known, so these are those of many. */
const FILLERS = new Set(
  'ah äh ähm aeh eh ehm em er erm euh hm hmm mhm mm öh öhm uh uhh uhm um umm えー えっと あのー эм ээ 呃 嗯'.split(' '),
);

const plain = new Map<string, string>();
/** People have some thousand words, and an hour of talk is compared again with every edit. */
const mostPlain = 20_000;

/** A word as it is compared: without punctuation, in small letters. */
export function plainWord(text: string): string {
  let word = plain.get(text);
  if (word === undefined) {
    word = text.toLowerCase().replaceAll(/[^\p{L}\p{N}'’]/gu, '');
    if (plain.size === mostPlain) plain.clear();
    plain.set(text, word);
  }
  return word;
}

export const isFiller = (text: string): boolean => {
  if (!/\s/.test(text)) return FILLERS.has(plainWord(text));
  const words = text.split(/\s+/).map(plainWord).filter(Boolean);
  return words.length > 0 && words.every((word) => FILLERS.has(word));
};
