import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import postcss from 'postcss';

interface Declared {
  name: string;
  value: string;
  /** Said of all elements with that tag, and not of this one by its name or class. */
  namesTag: boolean;
}

/** What the page's own rules say of an element, in their order. */
export function rulesFor(page: HtmlDocument, element: HtmlElement): Declared[] {
  const matches = (selector: string) => {
    try {
      return page.querySelectorAll(selector).includes(element);
    } catch {
      return false;
    }
  };
  const speaksOfTag = new RegExp(String.raw`(?:^|[\s>+~(,])${element.tagName}(?![\w-])[^\s>+~]*$`, 'i');
  const declared: Declared[] = [];
  for (const { textContent } of page.querySelectorAll('style')) {
    let sheet;
    try {
      sheet = postcss.parse(textContent);
    } catch {
      continue; // no browser reads it either
    }
    sheet.walkRules((rule) => {
      const own = rule.selectors.filter(matches);
      if (!own.length) return;
      const namesTag = own.every((selector) => speaksOfTag.test(selector));
      rule.each((node) => {
        if (node.type === 'decl') declared.push({ name: node.prop, value: node.value, namesTag });
      });
    });
  }
  return declared;
}

/**
 * The style with which a picture looks as a video does in its place: rules that speak of videos would not hold for it, and
 * a video keeps its proportions where a picture is stretched.
 */
export function looksWithoutItsTag(page: HtmlDocument, video: HtmlElement): { style: string } {
  const style = video.getAttribute('style') ?? '';
  const rules = rulesFor(page, video);
  const lost = rules.filter(({ namesTag }) => namesTag).map(({ name, value }) => `${name}: ${value}`);
  const keepsFit = /object-fit\s*:/i.test(style) || rules.some(({ name }) => name === 'object-fit');
  if (!keepsFit) lost.push('object-fit: contain');
  return { style: [...lost, style].filter(Boolean).join('; ') };
}
