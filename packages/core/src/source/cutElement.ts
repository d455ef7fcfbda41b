import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { idSelector } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { formatStartExpression, parseStartExpression } from '../contract/startExpression.ts';
import { splitElementAnimations } from '../gsap/cutTweens.ts';
import { parseAutomationFile, type Lane } from '../lanes/automation.ts';
import { laneAfter, sourceTimeAt } from '../lanes/rateLane.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { writeClipTiming } from '../timing/clipTiming.ts';
import { isMediaElement, mediaStartAttribute, readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { openSource, type OpenSource } from './openSource.ts';
import { shareIdStyles } from './shareStyles.ts';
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

const round = (seconds: number) => Math.round(seconds * 1e6) / 1e6;

/**
 * Cuts an element in two. The second half looks, moves and plays on as the first would have. Null where the element is
 * not there, or not on at that time.
 */
export function cutElement(html: string, request: CutRequest): CutResult | null {
  const source = openSource(html);
  const element = source.find(request.target);
  if (!element) return null;
  const resolver = createRuntimeStartTimeResolver({ documentRef: source.page });
  const own = resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element);
  const start = request.elementStart ?? own;
  const duration = request.elementDuration ?? resolver.resolveDurationForElement(element);
  const { splitTime } = request;
  if (!(splitTime > start) || (duration !== null && splitTime >= start + duration)) return null;

  const newId = freeId(source, request.newId);
  // Scripts tell the halves of a container apart by their ids.
  if (element.id === '' && element.children.length > 0 && html.includes('<script')) {
    source.setAttribute(element, 'id', freeId(source, `${newId}-first`));
  }
  const originalId = element.id;
  const whole = source.text();
  const innerIds = freeInnerIds(source.page, element, newId);
  const secondHalf = writeSecondHalf(source, element, newId, {
    innerIds,
    start: splitTime,
    duration: duration === null ? null : round(start + duration - splitTime),
    played: splitTime - start,
  });
  source.insertAfter(element, secondHalf);
  writeClipTiming(source.writable(element), { duration: round(splitTime - start) });
  source.setAttribute(element, ATTRIBUTE.fadeOut, null);
  if (originalId === '') return { html: source.text(), newId, skippedSelectors: [] };

  followSecondHalf(source, element, originalId, newId);
  const styled = [[originalId, newId] as const, ...innerIds].reduce((text, [id, other]) => {
    if (!text.includes(idSelector(id))) return text;
    const page = openSource(text);
    shareIdStyles(page, id, other);
    return page.text();
  }, source.text());
  const repeated = repeatScripts(styled, whole, { originalId, newId, innerIds });
  let skippedSelectors: string[] = [];
  const cut = editTimelineScript(repeated.html, (script) => {
    const result = splitElementAnimations(script, { originalId, newId, splitTime });
    skippedSelectors = result.skippedSelectors.filter((selector) => !repeated.carried.includes(selector));
    return result.script;
  });
  return { html: cut, newId, skippedSelectors };
}

function writeSecondHalf(
  source: OpenSource,
  element: HtmlElement,
  newId: string,
  half: { start: number; duration: number | null; played: number; innerIds: ReadonlyMap<string, string> },
): string {
  const copy = openSource(source.outer(element));
  const root = copy.page.querySelector(`body > *, head > *`)!;
  copy.setAttribute(root, 'id', newId);
  renameInside(copy, root, half.innerIds);
  writeClipTiming(copy.writable(root), { start: half.start, duration: half.duration });
  for (const name of [ATTRIBUTE.fadeIn, ATTRIBUTE.derivedEnd]) copy.setAttribute(root, name, null);
  const lanes = readLanes(root);
  if (isMediaElement(root)) {
    const rate = lanes.find(({ target }) => target === 'rate') ?? readElementPlaybackRate(root);
    const mediaStart = readMediaStart(root) + sourceTimeAt(rate, half.played);
    copy.setAttribute(root, mediaStartAttribute(root), String(round(mediaStart)));
  } else if (root.hasAttribute(ATTRIBUTE.compositionSrc)) {
    copy.setAttribute(root, ATTRIBUTE.playbackStart, String(round(readMediaStart(root) + half.played)));
  }
  if (lanes.length > 0) {
    const rest = lanes.map((lane) => laneAfter(lane, half.played));
    copy.setAttribute(root, ATTRIBUTE.automation, JSON.stringify({ version: 1, lanes: rest }));
  }
  // Two elements never share an edit id; the new ones get theirs when the file is next opened.
  for (const stamped of copy.page.querySelectorAll(`[${ATTRIBUTE.editId}]`)) {
    copy.setAttribute(stamped, ATTRIBUTE.editId, null);
  }
  return copy.text();
}

/** Lanes that cannot be read go on both halves as they are. */
function readLanes(element: HtmlElement): Lane[] {
  const text = element.getAttribute(ATTRIBUTE.automation);
  try {
    return text === null ? [] : parseAutomationFile(text).lanes;
  } catch {
    return [];
  }
}

/** What began when the whole clip had ended begins when its second half has. */
function followSecondHalf(source: OpenSource, cut: HtmlElement, originalId: string, newId: string): void {
  for (const element of source.select(`[${ATTRIBUTE.start}]`)) {
    const expression = parseStartExpression(element.getAttribute(ATTRIBUTE.start));
    if (element === cut || expression?.kind !== 'reference' || expression.refId !== originalId) continue;
    source.setAttribute(element, ATTRIBUTE.start, formatStartExpression({ ...expression, refId: newId }));
  }
}

function freeId(source: OpenSource, wanted: string): string {
  let id = wanted;
  for (let number = 2; source.page.getElementById(id); number += 1) id = `${wanted}-${number}`;
  return id;
}
