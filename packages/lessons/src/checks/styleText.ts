import { parseDeclarations, scanCssRules } from '@vantora/parsers/css/classRules.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import { elementsIn, type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';

/** All style blocks of a page in one text, without their comments. */
export const styleBlocksOf = (page: HtmlDocument): string =>
  [...elementsIn(page.documentElement)]
    .filter(({ tagName }) => tagName === 'style')
    .map(({ textContent }) => textContent.replaceAll(/\/\*[^]*?\*\//g, ''))
    .join('\n');

/** The declarations of the rules that name an element by its id, in their order. */
export const rulesFor = (page: HtmlDocument, id: string): Map<string, string>[] =>
  scanCssRules(styleBlocksOf(page))
    .filter(({ selector }) => [...selector.matchAll(/#([\w-]+)/g)].some(([, name]) => name === id))
    .map(({ body }) => parseDeclarations(body));

export function inlineStyle(element: HtmlElement): Map<string, string> {
  return new Map(
    splitStyleDeclarations(element.getAttribute('style') ?? '').flatMap((declaration): [string, string][] => {
      const colon = declaration.indexOf(':');
      return colon < 0 ? [] : [[declaration.slice(0, colon).trim().toLowerCase(), declaration.slice(colon + 1).trim()]];
    }),
  );
}
