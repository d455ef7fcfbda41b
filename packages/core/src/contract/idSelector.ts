import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
/** The selector of an id, whatever characters it holds. */
export function idSelector(id: string): string {
  const escaped = id.replaceAll(/[^\w\u0080-\uFFFF-]/g, (character) => `\\${character}`);
  return `#${escaped.replace(/^(-?)(\d)/, String.raw`$1\3$2 `)}`;
}

/** Finds that selector within others, but not as the beginning of a longer id. */
export function idSelectorPattern(id: string, flags = ''): RegExp {
  return new RegExp(`${escapePattern(idSelector(id))}(?![\\w\\u0080-\\uFFFF-])`, flags);
}
