import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { FIRST_ID_ATTR } from '../marks.ts';

/** The selector of an id, whatever characters it holds. */
export function idSelector(id: string): string {
  const escaped = id.replaceAll(/[^\w\u0080-\uFFFF-]/g, (character) => `\\${character}`);
  return `#${escaped.replace(/^(-?)(\d)/, String.raw`$1\3$2 `)}`;
}

/** Finds that selector within others, but not as the beginning of a longer id. */
export function idSelectorPattern(id: string, flags = ''): RegExp {
  return new RegExp(`${escapePattern(idSelector(id))}(?![\\w\\u0080-\\uFFFF-])`, flags);
}

/** A selector of an authored file as it finds the same elements in a compiled page, where some have another id. */
export const selectorInPage = (selector: string): string =>
  selector.replaceAll(/\[[^\]]*\]|#((?:\\[\da-f]{1,6}\s?|\\.|[\w\u0080-\uFFFF-])+)/gi, (written: string, id?: string) =>
    id ? `:is(${written}, [${FIRST_ID_ATTR}="${id}"])` : written,
  );
