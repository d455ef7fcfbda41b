import type { Caret, TextRange } from '../prompt/PromptBox.tsx';

/** "@" names things, "#" tools, "/" skills and commands. */
type Trigger = '@' | '#' | '/';

/** What stands before the caret and asks for a menu; the range covers the sign too. */
export interface TypedQuery extends TextRange {
  trigger: Trigger;
  query: string;
}

/** The first that fits wins. A name may have blanks; a sign in the middle of a word begins nothing. */
const patterns: [Trigger, RegExp][] = [
  ['#', /(?:^|\s)#([\p{L}-]*)$/u],
  ['/', /(?:^|\s)\/([\p{L}\p{N}_:.-]*)$/u],
  ['@', /(?:^|[\s(["“])@((?:[^\s@\u{E000}\u{E001}]+ ?){0,1}(?:(?<= )[^\s@\u{E000}\u{E001}]+ ?){0,3})$/u],
];
/** Letters; nothing that is looked for is longer. */
const LONGEST = 80;

export function typedQuery({ from, text, to }: Pick<Caret, 'text' | 'from' | 'to'>): TypedQuery | undefined {
  if (from !== to) return undefined;
  const before = to > LONGEST ? `…${text.slice(to - LONGEST, to)}` : text.slice(0, to);
  for (const [trigger, pattern] of patterns) {
    const query = pattern.exec(before)?.[1];
    if (query !== undefined) return { trigger, query, from: to - query.length - 1, to };
  }
  return undefined;
}
