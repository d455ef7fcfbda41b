import MagicString from 'magic-string';
import { scanHtmlTags } from '@vantora/parsers/html/scanTags.ts';

/** Each computer answers these with a font of its own. */
const OF_THE_SYSTEM = String.raw`(?:system-ui|ui-sans-serif|-apple-system|BlinkMacSystemFont)(?![\w-])`;
const AS_FIRST_FAMILY = new RegExp(
  String.raw`((?<![\w-])(?:font-family|--[\w-]+)\s*:\s*|(?<![\w-])font\s*:[^;},"']*\s)(?=${OF_THE_SYSTEM})`,
  'gi',
);

/** Puts a font that is the same everywhere before "the system's font". The page itself where it asks for none. */
export function normalizeFontFamilies(html: string, fallback = 'Inter'): string {
  if (!new RegExp(OF_THE_SYSTEM, 'i').test(html)) return html;
  const text = new MagicString(html);
  const rewrite = (start: number, end: number) => {
    for (const match of html.slice(start, end).matchAll(AS_FIRST_FAMILY)) {
      text.appendLeft(start + match.index + match[0].length, `${fallback}, `);
    }
  };
  for (const { name, end, rawTextEnd, attributes } of scanHtmlTags(html)) {
    if (name === 'style') rewrite(end, rawTextEnd ?? end);
    for (const { name: attribute, value, valueStart, valueEnd, quote } of attributes) {
      if (quote === '') continue;
      if (attribute === 'style') rewrite(valueStart, valueEnd);
      if (attribute === 'data-font-family' && new RegExp(String.raw`^\s*${OF_THE_SYSTEM}`, 'i').test(value)) {
        text.appendLeft(valueStart, `${fallback}, `);
      }
    }
  }
  return text.toString();
}
