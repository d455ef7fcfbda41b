/** Sounds that people make while they think. Which language is spoken is not always known, so these are those of many. */
const FILLERS = new Set(
  'ah äh ähm aeh eh ehm em er erm euh hm hmm mhm mm öh öhm uh uhh uhm um umm えー えっと あのー эм ээ 呃 嗯'.split(' '),
);

/** A word as it is compared: without punctuation, in small letters. */
export const plainWord = (text: string): string => text.toLowerCase().replaceAll(/[^\p{L}\p{N}'’]/gu, '');

export const isFiller = (text: string): boolean => {
  const words = text.split(/\s+/).map(plainWord).filter(Boolean);
  return words.length > 0 && words.every((word) => FILLERS.has(word));
};
