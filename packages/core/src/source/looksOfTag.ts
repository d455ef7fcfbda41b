import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import postcss from 'postcss';

/**
 * The style with which a picture looks as a video does in its place: rules that speak of videos would not hold for it, and
 * a video keeps its proportions where a picture is stretched.
 */
export function looksWithoutItsTag(page: HtmlDocument, video: HtmlElement): { style: string } {
  const matches = (selector: string) => {
    try {
      return page.querySelectorAll(selector).includes(video);
    } catch {
      return false;
    }
  };
  const lost: string[] = [];
  let keepsFit = /object-fit\s*:/i.test(video.getAttribute('style') ?? '');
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
      const namesTag = own.every((selector) => /(?:^|[\s>+~(,])video(?![\w-])[^\s>+~]*$/i.test(selector));
      rule.each((node) => {
        if (node.type !== 'decl') return;
        keepsFit ||= node.prop === 'object-fit';
        if (namesTag) lost.push(`${node.prop}: ${node.value}`);
      });
    });
  }
  if (!keepsFit) lost.push('object-fit: contain');
  return { style: [...lost, video.getAttribute('style') ?? ''].filter(Boolean).join('; ') };
}
