import postcss from 'postcss';
import { escapePattern, idSelector, idSelectorPattern } from '../contract/idSelector.ts';
import { openSource, type OpenSource } from './openSource.ts';

/** Lets the page's rules for one id hold for another as well, at the same weight. */
export function shareIdStyles(source: OpenSource, id: string, newId: string): void {
  const own = idSelectorPattern(id, 'g');
  const [first, second] = [idSelector(id), idSelector(newId)];
  /** Rules that it shares already get one more name. */
  const shared = new RegExp(`:is\\((${escapePattern(first)}(?:, #[^\\s,()]+)+)\\)`, 'g');
  const share = (selector: string) =>
    selector.search(shared) === -1
      ? selector.replace(own, `:is(${first}, ${second})`)
      : selector.replace(shared, `:is($1, ${second})`);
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
      const now = share(rule.selector);
      if (written === rule.selector && now !== written) source.editRange(start + at, start + at + written.length, now);
    });
  }
}

/** Takes out the rules that speak of nothing but an id that is gone. */
export function dropIdStyles(html: string, id: string): string {
  const source = openSource(html);
  const names = idSelectorPattern(id);
  for (const style of source.page.querySelectorAll('style')) {
    const start = style.sourceCodeLocation?.startTag?.endOffset;
    const css = style.textContent;
    if (start === undefined || !names.test(css)) continue;
    try {
      postcss.parse(css).walkRules((rule) => {
        const isOnlyIts = rule.selectors.every((selector) => names.test(selector.replaceAll(/:not\([^)]*\)/g, '')));
        const [from, to] = [rule.source?.start?.offset, rule.source?.end?.offset];
        if (isOnlyIts && from !== undefined && to !== undefined) source.editRange(start + from, start + to, '');
      });
    } catch {
      continue; // no browser reads it either
    }
  }
  return source.text();
}
