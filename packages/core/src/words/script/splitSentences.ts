import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';

export interface Token {
  text: string;
  /** What ends the sentence or the part of it, without commas. */
  end: string;
  /** Something that is no speech, such as "[laughs]". */
  unheard: boolean;
}

const QUOTES_BEFORE = /^["'“‘«]+/u;
const QUOTES_BEHIND = /["'”’»]+$/u;
const ENDING = /[\p{Sentence_Terminal}…⋯;:,，、]+$/u;
const UNHEARD = /^[[(（<【]/u;

/** Words as they are compared: what ends a sentence stands apart from them. */
export function splitSentences(words: readonly { text: string }[]): Token[] {
  const tokens: Token[] = [];
  for (const word of words) {
    const bare = word.text.trim().replace(QUOTES_BEFORE, '').replace(QUOTES_BEHIND, '').replaceAll('...', '…');
    const ending = ENDING.exec(bare)?.[0] ?? '';
    const end = ending.replaceAll(/[,，、]/gu, '');
    const text = bare.slice(0, bare.length - ending.length).replace(QUOTES_BEHIND, '');
    const last = tokens.at(-1);
    if (text !== '') tokens.push({ text, end, unheard: UNHEARD.test(text) });
    else if (end !== '' && last) last.end += end;
  }
  return tokens;
}

export const isSentenceEnd = ({ text }: { text: string }): boolean =>
  /[\p{Sentence_Terminal}…]$/u.test(text.trim().replace(QUOTES_BEHIND, '')) && plainWord(text) !== '';
