import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import postcss from 'postcss';
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { idSelector, idSelectorPattern } from '../contract/idSelector.ts';
import { STYLED_LIKE_ATTR } from '../marks.ts';
import { openSource, type OpenSource } from './openSource.ts';

const OWN_SHEET = /(?:<link\b[^>]*\bhref=|@import\s+(?:url\()?)["']?(?![a-z]+:|\/\/)[^"'\s>()]*\.css/i;

export const linksOwnSheet = (html: string): boolean => OWN_SHEET.test(html);

/**
 * Lets the rules for one id hold for another as well, at the same weight. Those of the page are changed; a linked sheet
 * may serve other pages too, so the element is marked for `withSharedIds`.
 */
export function styleLike(html: string, id: string, newId: string): string {
  const linksSheet = linksOwnSheet(html);
  if (id === newId || !(linksSheet || html.includes(idSelector(id)))) return html;
  const source = openSource(html);
  const [copy] = linksSheet ? source.page.querySelectorAll(idSelector(newId)) : [];
  if (copy && !copy.hasAttribute(STYLED_LIKE_ATTR)) source.setAttribute(copy, STYLED_LIKE_ATTR, id);
  shareIdStyles(source, id, newId);
  return source.text();
}

/** Lets the rules for one id hold for the elements that have come, and no more for those that are gone. */
export function shareWithIds(source: OpenSource, id: string, come: readonly string[], gone: readonly string[]): void {
  const first = idSelector(id);
  const names = new RegExp(
    String.raw`:is\((${escapePattern(first)}(?:, #[^\s,()]+)+)\)|` + idSelectorPattern(id).source,
    'g',
  );
  const without = new Set(gone.map(idSelector));
  for (const style of source.page.querySelectorAll('style')) {
    const start = style.sourceCodeLocation?.startTag?.endOffset;
    const css = style.textContent;
    if (start === undefined || !css.includes(first)) continue;
    try {
      postcss.parse(css).walkRules(({ selector: written, source: place }) => {
        const from = place?.start?.offset ?? -1;
        const selector = written.replaceAll(names, (found: string, shared: string = found) => {
          const all = [...shared.split(', '), ...come.map(idSelector)].filter((name) => !without.has(name));
          return all.length > 1 ? `:is(${[...new Set(all)].join(', ')})` : first;
        });
        if (css.startsWith(written, from) && selector !== written)
          source.editRange(start + from, start + from + written.length, selector);
      });
    } catch {
      continue; // no browser reads it either
    }
  }
}

function shareIdStyles(source: OpenSource, id: string, newId: string): void {
  for (const style of source.page.querySelectorAll('style')) {
    const start = style.sourceCodeLocation?.startTag?.endOffset;
    if (start === undefined) continue;
    for (const { from, to, selector } of sharedSelectors(style.textContent, id, newId)) {
      source.editRange(start + from, start + to, selector);
    }
  }
}

/** A linked sheet as it holds for `root` and the elements in it. */
export function withSharedIds(css: string, root: HtmlElement): string {
  let text = css;
  for (const copy of root.querySelectorAll(`[id][${STYLED_LIKE_ATTR}]`)) {
    const changes = sharedSelectors(text, copy.getAttribute(STYLED_LIKE_ATTR)!, copy.id);
    for (const { from, to, selector } of changes.toReversed()) text = text.slice(0, from) + selector + text.slice(to);
  }
  return text;
}

function sharedSelectors(css: string, id: string, newId: string): { from: number; to: number; selector: string }[] {
  const own = idSelectorPattern(id, 'g');
  if (id === '' || css.search(own) === -1) return [];
  const [first, second] = [idSelector(id), idSelector(newId)];
  /** Rules that it shares already get one more name. */
  const shared = new RegExp(`:is\\((${escapePattern(first)}(?:, #[^\\s,()]+)+)\\)`, 'g');
  const changes: ReturnType<typeof sharedSelectors> = [];
  try {
    postcss.parse(css).walkRules(({ selector: written, source }) => {
      const from = source?.start?.offset ?? -1;
      const selector =
        written.search(shared) === -1
          ? written.replace(own, `:is(${first}, ${second})`)
          : written.replace(shared, `:is($1, ${second})`);
      if (css.startsWith(written, from) && selector !== written)
        changes.push({ from, to: from + written.length, selector });
    });
  } catch {
    return []; // no browser reads it either
  }
  return changes;
}

/** Takes out the rules that speak of nothing but an id that is gone. */
export function dropIdStyles(html: string, id: string): string {
  const names = idSelectorPattern(id);
  if (!new RegExp(String.raw`${names.source}(?!["'\`])[^{}<]*\{`).test(html)) return html;
  const source = openSource(html);
  // What copies share with it stays theirs.
  const isShared = (list: string) => list.split(',').some((name) => !names.test(name));
  const ownPart = (selector: string) =>
    selector.replaceAll(/:(not|is)\(([^)]*)\)/g, (part, kind, list: string) =>
      kind === 'not' || isShared(list) ? '' : part,
    );
  for (const style of source.page.querySelectorAll('style')) {
    const start = style.sourceCodeLocation?.startTag?.endOffset;
    const css = style.textContent;
    if (start === undefined || !names.test(css)) continue;
    try {
      postcss.parse(css).walkRules((rule) => {
        const isOnlyIts = rule.selectors.every((selector) => names.test(ownPart(selector)));
        const [from, to] = [rule.source?.start?.offset, rule.source?.end?.offset];
        if (isOnlyIts && from !== undefined && to !== undefined) source.editRange(start + from, start + to, '');
      });
    } catch {
      continue; // no browser reads it either
    }
  }
  return source.text();
}
