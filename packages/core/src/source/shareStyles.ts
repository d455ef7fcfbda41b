import postcss from 'postcss';
import type { OpenSource } from './openSource.ts';

/** Lets the page's rules for one id hold for another as well, at the same weight. */
export function shareIdStyles(source: OpenSource, id: string, newId: string): void {
  const own = new RegExp(`#${escapePattern(escapeIdentifier(id))}(?![\\w-])`, 'g');
  const both = `:is(#${escapeIdentifier(id)}, #${escapeIdentifier(newId)})`;
  for (const style of source.page.querySelectorAll('style')) {
    const start = style.sourceCodeLocation?.startTag?.endOffset;
    const css = style.textContent;
    if (start === undefined || !own.test(css)) continue;
    own.lastIndex = 0;
    let sheet;
    try {
      sheet = postcss.parse(css);
    } catch {
      continue;
    }
    sheet.walkRules((rule) => {
      const at = rule.source?.start?.offset ?? -1;
      const written = css.slice(at, at + rule.selector.length);
      const shared = rule.selector.replace(own, both);
      if (written === rule.selector && shared !== written)
        source.editRange(start + at, start + at + written.length, shared);
    });
  }
}

function escapeIdentifier(id: string): string {
  return id.replaceAll(/[^\w-]/g, (character) => `\\${character}`).replace(/^\d/, (digit) => `\\3${digit} `);
}

function escapePattern(text: string): string {
  return text.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`);
}
