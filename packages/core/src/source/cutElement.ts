import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { idSelector } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { formatStartExpression, parseStartExpression } from '../contract/startExpression.ts';
import { splitElementAnimations } from '../gsap/cutTweens.ts';
import { flattenTweensOf } from '../gsap/flattenTweens.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { cutWhatPlaysInside, keepAfter, keepBefore } from './cutMedia.ts';
import { openSource, type OpenSource } from './openSource.ts';
import { dropIdStyles, styleLike } from './shareStyles.ts';
import { editTimelineScript } from './timelineScript.ts';
import { freeInnerIds, renameInside, repeatScripts } from './twinContent.ts';

export interface CutRequest {
  target: PatchTarget;
  /** Seconds on the clock of the element's own composition. */
  splitTime: number;
  newId: string;
  /** What the page knows of the element's time where its file does not tell. */
  elementStart?: number;
  elementDuration?: number;
}

export interface CutResult {
  html: string;
  /** The id that the second half was given. */
  newId: string;
  /** Tweens that speak of the clip together with something else, and were left alone. */
  skippedSelectors: string[];
}

/**
 * Cuts an element in two. The second half looks, moves and plays on as the first would have. Null where the element is
 * not there, or not on at that time.
 */
export function cutElement(written: string, request: CutRequest): CutResult | null {
  const html = withOwnTweens(written, request.target);
  const source = openSource(html);
  const element = source.find(request.target);
  if (!element) return null;
  const resolver = createRuntimeStartTimeResolver({ documentRef: source.page });
  const own = resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element);
  const start = request.elementStart ?? own;
  const duration = request.elementDuration ?? resolver.resolveDurationForElement(element);
  const { splitTime } = request;
  const lasts = (seconds: number) => roundForSource(seconds) > 0;
  if (!lasts(splitTime - start) || (duration !== null && !lasts(start + duration - splitTime))) return null;

  const newId = source.freeId(request.newId);
  // Scripts tell the halves of a container apart by their ids.
  if (element.id === '' && element.children.length > 0 && html.includes('<script')) {
    source.setAttribute(element, 'id', source.freeId(`${newId}-first`));
  }
  const originalId = element.id;
  if (element.localName !== 'audio' && !element.hasAttribute(ATTRIBUTE.room)) {
    source.setAttribute(element, ATTRIBUTE.room, originalId || newId);
  }
  const whole = source.text();
  const innerIds = freeInnerIds(source.page, element, newId);
  const second = copyOf(source, element, newId, innerIds);
  const end = duration === null ? null : start + duration;
  const goingOn = cutWhatPlaysInside({ source, root: element }, second, resolver, { time: splitTime, end });
  keepAfter(second.source, second.root, { start, duration }, splitTime);
  keepBefore(source, element, { start, duration }, splitTime);
  source.insertAfter(element, second.source.text());
  if (originalId === '') return { html: source.text(), newId, skippedSelectors: [] };

  followSecondHalf(
    source,
    element,
    new Map([[originalId, newId], ...[...innerIds].filter(([id]) => goingOn.includes(id))]),
  );
  // What an earlier element of that name was given does not hold for the second half.
  const styled = [[originalId, newId] as const, ...innerIds].reduce(
    (text, [id, other]) => styleLike(dropIdStyles(text, other), id, other),
    source.text(),
  );
  const repeated = repeatScripts(styled, whole, { originalId, newId, innerIds });
  let skippedSelectors: string[] = [];
  const cut = editTimelineScript(repeated.html, (script) => {
    const result = splitElementAnimations(script, { originalId, newId, splitTime });
    skippedSelectors = result.skippedSelectors.filter((selector) => !repeated.carried.includes(selector));
    return result.script;
  });
  return { html: cut, newId, skippedSelectors };
}

/** A loop that moves others too must not run a second time for the new half. */
function withOwnTweens(html: string, target: PatchTarget): string {
  const source = openSource(html);
  const id = source.find(target)?.id;
  return id ? editTimelineScript(html, (script) => flattenTweensOf(script, idSelector(id), source.page)) : html;
}

/** The element once more, in a source of its own. */
function copyOf(whole: OpenSource, element: HtmlElement, newId: string, innerIds: ReadonlyMap<string, string>) {
  const source = openSource(whole.outer(element));
  const root = source.page.querySelector(`body > *, head > *`)!;
  source.setAttribute(root, 'id', newId);
  renameInside(source, root, innerIds);
  // Two elements never share an edit id; the new ones get theirs when the file is next opened.
  for (const stamped of source.page.querySelectorAll(`[${ATTRIBUTE.editId}]`)) {
    source.setAttribute(stamped, ATTRIBUTE.editId, null);
  }
  return { source, root };
}

/** What began when a whole clip had ended begins when its second half has. `halves` gives the id of that. */
function followSecondHalf(source: OpenSource, cut: HtmlElement, halves: ReadonlyMap<string, string>): void {
  for (const element of source.page.querySelectorAll(`[${ATTRIBUTE.start}]`)) {
    const expression = parseStartExpression(element.getAttribute(ATTRIBUTE.start));
    if (element === cut || expression?.kind !== 'reference' || !halves.has(expression.refId)) continue;
    const refId = halves.get(expression.refId)!;
    source.setAttribute(element, ATTRIBUTE.start, formatStartExpression({ ...expression, refId }));
  }
}
