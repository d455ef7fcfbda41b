import { readPillToken, tokenPattern } from './promptReference.ts';

export interface WordsAndTools {
  words: string;
  /** The tools that the message carries, in their order. */
  tokens: readonly string[];
}

const tokenAndBlank = new RegExp(`${tokenPattern.source} ?`, 'gu');

/** A draft is one text; its tools are shown apart from its words. */
export function splitAbilities(value: string): WordsAndTools {
  const tokens: string[] = [];
  const words = value.replace(tokenAndBlank, (whole, token: string) => {
    if (readPillToken(token)?.t !== 'ability') return whole;
    tokens.push(token);
    return '';
  });
  return { words, tokens };
}

export function joinAbilities(words: string, tokens: readonly string[]): string {
  return tokens.map((token) => `${token} `).join('') + words;
}

/** Tools alone ask for nothing. */
export const hasWords = (value: string): boolean => splitAbilities(value).words.trim() !== '';

export const isSameStack = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((token, place) => token === other[place]);

export type ToolStack = ReturnType<typeof toolStack>;

/** What can be done to the tools of a message. `write` hears only of real changes. */
export function toolStack(tokens: readonly string[], write: (tokens: readonly string[]) => void) {
  const set = (next: readonly string[]) => {
    if (!isSameStack(next, tokens)) write(next);
  };
  return {
    tokens,
    set,
    add: (token: string) => set(tokens.includes(token) ? tokens : [...tokens, token]),
    remove: (index: number) => set(tokens.filter((_, place) => place !== index)),
    move(from: number, to: number) {
      if (to >= 0 && to < tokens.length) set(tokens.toSpliced(from, 1).toSpliced(to, 0, tokens[from]!));
    },
  };
}
