/** What lies inside an element that is cut in two: the second half has all of it once more, under ids of its own. */
import { elementsIn, type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { formatStartExpression, parseStartExpression } from '../contract/startExpression.ts';
import { repeatForTwin, type Twin } from '../gsap/repeatForCopy.ts';
import type { OpenSource } from './openSource.ts';
import { inlineScripts } from './timelineScript.ts';
import { parseComposition } from '../contract/parseComposition.ts';

/**
 * Numbers count up from 2 until a name is free in the whole page: with `dot` and `dot-2` taken, an
 * inner `dot` becomes `dot-3`. `newId` counts as taken even if the page does not hold it yet.
 */
export function freeInnerIds(page: HtmlDocument, element: HtmlElement, newId: string): Map<string, string> {
  const taken = new Set([newId, ...page.querySelectorAll('[id]').map(({ id }) => id)]);
  const ids = new Map<string, string>();
  for (const { id } of element.querySelectorAll('[id]')) {
    let number = 2;
    while (taken.has(`${id}-${number}`)) number += 1;
    taken.add(`${id}-${number}`);
    // Where an id occurs twice inside, the first new name stands, so an old id leads to a single
    // new one.
    if (id !== '' && !ids.has(id)) ids.set(id, `${id}-${number}`);
  }
  return ids;
}

/** `root` is the second half, in a source of its own. */
export function renameInside(copy: OpenSource, root: HtmlElement, ids: ReadonlyMap<string, string>): void {
  const any = [...ids.keys()].map(escapePattern).join('|');
  // The look-behind keeps `#` out of the match, so what is matched is a key of `ids`. The
  // look-ahead wants the id to end there: with `a` in the map, `#a` is renamed and `#ab` is not.
  const addressed = new RegExp(String.raw`(?<=^#|url\(\s*["']?#)(?:${any})(?=$|["')\s])`, 'g');
  for (const element of elementsIn(root)) {
    for (const { name, value, prefix } of ids.size > 0 ? [...element.attrs] : []) {
      const start = name === ATTRIBUTE.start ? parseStartExpression(value) : null;
      const isAddress = name === 'href' || value.includes('url(');
      let renamed = isAddress ? value.replace(addressed, (id) => ids.get(id)!) : value;
      if (name === 'id') renamed = ids.get(value) ?? value;
      // Only the id inside the expression changes. A reference to an element outside the map stays
      // as it was written.
      if (start?.kind === 'reference' && ids.has(start.refId)) {
        renamed = formatStartExpression({ ...start, refId: ids.get(start.refId)! });
      }
      if (renamed !== value) copy.setAttribute(element, prefix ? `${prefix}:${name}` : name, renamed);
    }
  }
}

/** Has the scripts of `html` draw and move in the second half what they do in `element`, which stands in `whole`. */
export function repeatScripts(
  html: string,
  whole: string,
  twin: Omit<Twin, 'placeOf'>,
): { html: string; carried: string[] } {
  const page = parseComposition(whole);
  const element = page.getElementById(twin.originalId)!;
  const inside = new Set(elementsIn(element));
  // A selector whose first find is the element counts as the element itself, whatever else it
  // finds. One that finds inner and outer elements alike is `elsewhere`, as is one that throws.
  const placeOf: Twin['placeOf'] = (selector) => {
    try {
      const found = page.querySelectorAll(selector);
      if (found.length === 0) return 'nowhere';
      if (found[0] === element) return 'itself';
      return found.every((one) => inside.has(one)) ? 'inside' : 'elsewhere';
    } catch {
      return 'elsewhere';
    }
  };
  const carried: string[] = [];
  let [text, from, drawn] = ['', 0, ''];
  // The offsets of a script belong to the unchanged `html`, so the result is put together from the
  // pieces between scripts. `drawn` hands the drawing of earlier scripts on to the next.
  for (const script of inlineScripts(html)) {
    const repeated = repeatForTwin(script.text, { ...twin, placeOf }, drawn);
    text += html.slice(from, script.start) + repeated.script;
    from = script.end;
    drawn += repeated.drawing;
    carried.push(...repeated.carried);
  }
  return { html: text + html.slice(from), carried };
}
