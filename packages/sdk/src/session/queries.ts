/** What a session tells of its page. */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseNumeric } from '@vantora/core/contract/startExpression.ts';
import { readScript } from '@vantora/core/gsap/locateTweens.ts';
import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import { readLabels } from '@vantora/core/gsap/positions.ts';
import { inlineScripts } from '@vantora/core/source/timelineScript.ts';
import { scanVariableUsage } from '@vantora/core/source/variableUsage.ts';
import { createRuntimeStartTimeResolver } from '@vantora/core/timing/startTimeResolver.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { inlineStylesOf, ownTextOf, type SessionPage } from './elements.ts';
import { declarationsOf } from './variables.ts';

export interface SessionElement {
  /**
   * The element's own edit id, such as "title"; `scopedId` puts the ids of its hosts before it, as
   * in "intro/title".
   */
  id: string;
  scopedId: string;
  tag: string;
  /** The nearest elements inside it that have a name. */
  children: SessionElement[];
  inlineStyles: Record<string, string>;
  classNames: string[];
  attributes: Record<string, string>;
  text: string;
  start: number | null;
  /** From `data-end` alone. How long it is on, `readTimings` tells. */
  duration: number | null;
  trackIndex: number | null;
  animationIds: string[];
}

/**
 * The test is a plain substring search, so a script that merely mentions the word is read as well.
 */
const timelineScripts = ({ html }: SessionPage) =>
  inlineScripts(html).flatMap(({ text }) => (text.includes('gsap') ? [text] : []));

export const animationsOf = (page: SessionPage) =>
  timelineScripts(page).flatMap((script) => parseGsapScriptAcorn(script).animations);

/**
 * The list is flat: a nested element stands in it as an entry of its own, and the same object also
 * hangs in the `children` of its nearest named ancestor.
 */
export function readElements(page: SessionPage): SessionElement[] {
  const animationIds = new Map<HtmlElement, string[]>();
  // Selectors are resolved against the page once per animation, and the ids pile up per element in
  // the order of the animations. An element that several tweens move carries all of their ids.
  for (const { id, targetSelector } of animationsOf(page)) {
    for (const element of search(page, targetSelector))
      animationIds.set(element, [...(animationIds.get(element) ?? []), id]);
  }
  // `page.named` runs in page order, parents before what they contain, so an ancestor's record is
  // already here when a descendant looks for it. Another order would lose the nesting.
  const records = new Map<HtmlElement | null, SessionElement>();
  for (const [scopedId, element] of page.named) {
    const record = { ...describe(element), scopedId, children: [], animationIds: animationIds.get(element) ?? [] };
    records.set(element, record);
    let around = element.parentElement;
    // Elements without a record are stepped over: for a named section, a plain div and a named
    // title inside that, the title becomes a child of the section. Without a named ancestor the
    // climb ends at null, and the record is in no one's `children`.
    while (around && !records.has(around)) around = around.parentElement;
    records.get(around)?.children.push(record);
  }
  return [...records.values()];
}

function describe(element: HtmlElement) {
  const number = (name: string) => parseNumeric(element.getAttribute(name));
  const [start, end, track] = [number(names.start), number(names.derivedEnd), number(names.trackIndex)];
  // Styles and classes have fields of their own in the record, and the `data-vna-` attributes are
  // left out altogether.
  const own = element.attrs.filter(({ name }) => name !== 'style' && name !== 'class' && !name.startsWith('data-vna-'));
  // The duration needs both ends: start 2 and end 5 give 3, while start 5 and end 3 are held at 0
  // instead of going negative. A missing end gives null. A track of 1.7 counts as 1.
  return {
    id: element.getAttribute(names.editId)!,
    tag: element.localName,
    inlineStyles: Object.fromEntries(inlineStylesOf(element)),
    classNames: element.getAttribute('class')?.split(/\s+/).filter(Boolean) ?? [],
    attributes: Object.fromEntries(own.map(({ name, value }) => [name, value])),
    text: ownTextOf(element),
    start,
    duration: start === null || end === null ? null : Math.max(0, end - start),
    trackIndex: track === null ? null : Math.trunc(track),
  };
}

/**
 * A selector that the page's query engine throws on matches nothing, so one such animation does
 * not stop the reading of all elements.
 */
function search({ page }: SessionPage, selector: string): HtmlElement[] {
  try {
    return page.querySelectorAll(selector);
  } catch {
    return [];
  }
}

/** By scoped id; elements without a length are left out. */
export function readTimings(page: SessionPage): Map<string, { enterAt: number; exitAt: number; labels: string[] }> {
  // Labels of all timeline scripts go into one pool; a script that `readScript` cannot give a
  // result for adds none.
  const labels = timelineScripts(page).flatMap((text) => {
    const script = readScript(text);
    return script ? readLabels(script) : [];
  });
  const resolver = createRuntimeStartTimeResolver({ documentRef: page.page });
  return new Map(
    [...page.named].flatMap(([id, element]) => {
      const [enterAt, duration] = [
        resolver.resolveStartForElement(element),
        resolver.resolveDurationForElement(element),
      ];
      if (duration === null) return [];
      const exitAt = enterAt + duration;
      // Both ends count: for an element on from 2 to 5, labels at 2 and at 5 are its own. A label
      // on the seam between two elements is therefore listed with both. Labels whose position is
      // not a number are left out.
      const within = labels.filter(
        ({ position }) => typeof position === 'number' && position >= enterAt && position <= exitAt,
      );
      return [[id, { enterAt, exitAt, labels: within.map(({ name }) => name) }] as const];
    }),
  );
}

export function readVariableUsage(page: SessionPage) {
  const scripts = inlineScripts(page.html).map(({ text }) => text);
  const scans = scripts.filter((text) => text.includes('getVariables')).map(scanVariableUsage);
  // Attributes can bind a variable without a script, so their trimmed values count as uses; blank
  // ones are dropped when `usedIds` is put together.
  const bound = [names.variableSource, names.variableText].flatMap((name) =>
    page.page.querySelectorAll(`[${name}]`).map((element) => element.getAttribute(name)!.trim()),
  );
  const usedIds = [...new Set([...scans.flatMap((scan) => scan.usedIds), ...bound.filter(Boolean)])];
  // A style element without a `style` attribute gives its text; other matches give their
  // attribute.
  const styles = page.page
    .querySelectorAll('style, [style]')
    .map((element) => element.getAttribute('style') ?? element.textContent);
  // Takes the name without its dashes and fallback: `var( --accent, red)` gives "accent".
  const inStyles = new Set([...styles.join('\n').matchAll(/var\(\s*--([^\s,)]+)/g)].map(([, id]) => id));
  const declared = declarationsOf(page).map(({ id }) => id);
  // A use in styles keeps a declaration from being called unused, but does not enter `usedIds`. A
  // custom property that the styles define for themselves is thus not reported as an undeclared
  // read.
  return {
    usedIds,
    unusedDeclarations: declared.filter((id) => !usedIds.includes(id) && !inStyles.has(id)),
    undeclaredReads: usedIds.filter((id) => !declared.includes(id)),
    scanIncomplete:
      scans.some((scan) => scan.scanIncomplete) || scripts.some((text) => text.includes('__vnaVariables')),
  };
}
