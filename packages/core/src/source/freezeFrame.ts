import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { formatStartExpression, parseNumeric, parseStartExpression } from '../contract/startExpression.ts';
import { idSelector } from '../contract/idSelector.ts';
import { type CurveOf, valuesReached } from '../gsap/cutTweens.ts';
import { retimeClips, type PositionPlan } from '../gsap/retimeTweens.ts';
import { insertBaseSet } from '../gsap/writeTweens.ts';
import { parseAutomationFile } from '../lanes/automation.ts';
import { sourceTimeAt } from '../lanes/rateLane.ts';
import { readClipTiming, writeClipTiming } from '../timing/clipTiming.ts';
import { readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { compositionAround, createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { cutElement } from './cutElement.ts';
import { looksWithoutItsTag } from './looksOfTag.ts';
import { openSource, type OpenSource } from './openSource.ts';
import { styleLike } from './shareStyles.ts';
import { editTimelineScript, findTimelineScript } from './timelineScript.ts';

/** Nearer than this to a clip's first or last moment there is nothing to hold. */
const toleranceSeconds = 0.02;

export interface FrozenMoment {
  /** As the element names its file. */
  src: string;
  /** Second of the file that shows. */
  mediaSeconds: number;
}

/** What of its file a video shows at a second of its own composition; null where nothing of it can be held. */
export function findFrozenMoment(html: string, target: PatchTarget, at: number): FrozenMoment | null {
  const clip = openClip(openSource(html), target, at);
  if (!clip) return null;
  const { element, start } = clip;
  const played = sourceTimeAt(rateOf(element), at - start);
  return { src: element.getAttribute('src')!, mediaSeconds: roundForSource(readMediaStart(element) + played) };
}

export interface HoldRequest {
  target: PatchTarget;
  /** Seconds on the clock of the clip's composition. */
  at: number;
  holdSeconds: number;
  /** The still's address, as the page is to name it. */
  image: string;
  /** How the timeline library moves by an ease. */
  curveOf: CurveOf;
}

/**
 * Holds a video's picture: its clip, and whatever goes along with it, is cut there, a still stands between the halves, and
 * all that follows on their rows makes room.
 */
export function holdFrame(
  html: string,
  { target, at, holdSeconds, image, curveOf }: HoldRequest,
): { html: string; freezeId: string } | null {
  const opened = openSource(html);
  const clip = openClip(opened, target, at);
  if (!clip) return null;
  const rows = new Set(goingAlong(opened, clip.element).map((element) => readClipTiming(element).trackIndex));
  const isOnRows = (element: HtmlElement) => rows.has(readClipTiming(element).trackIndex);

  let text = html;
  // From the last to the first: a cut leaves the places of those before it as they are.
  const spanning = clipsBeside(opened, clip.element)
    .filter(
      ({ element, start, end }) => isOnRows(element) && start < at - toleranceSeconds && end > at + toleranceSeconds,
    )
    .toReversed();
  for (const { element, place } of spanning) {
    const newId = `${element.id || 'clip'}-rest`;
    text = cutElement(text, { target: { selector: timed, selectorIndex: place }, splitTime: at, newId })?.html ?? text;
  }

  const source = openSource(text);
  const left = source.find(target)!;
  const plans: PositionPlan[] = [];
  for (const { element, start } of clipsBeside(source, left)) {
    if (!isOnRows(element) || start < at - toleranceSeconds) continue;
    if (!follows(source, element, at, isOnRows)) {
      const expression = parseStartExpression(element.getAttribute(ATTRIBUTE.start))!;
      const moved =
        expression.kind === 'absolute'
          ? { ...expression, value: roundForSource(start + holdSeconds) }
          : { ...expression, offset: roundForSource(expression.offset + holdSeconds) };
      writeClipTiming(source.writable(element), { start: formatStartExpression(moved) });
    }
    if (element.id) plans.push({ kind: 'shift', targetSelector: `#${element.id}`, delta: holdSeconds });
  }

  const freezeId = source.freeId(`${left.id || 'clip'}-freeze`);
  const attributes = { ...copiedFrom(left), ...looksWithoutItsTag(source.page, left) };
  const written = {
    id: freezeId,
    ...attributes,
    class: [...new Set(`${left.getAttribute('class') ?? ''} clip`.split(/\s+/).filter(Boolean))].join(' '),
    src: image,
    alt: '',
    [ATTRIBUTE.start]: String(roundForSource(at)),
    [ATTRIBUTE.duration]: String(holdSeconds),
    [ATTRIBUTE.trackIndex]: String(readClipTiming(left).trackIndex),
    'data-timeline-label': 'Freeze',
  };
  const tag = Object.entries(written).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  source.insertAfter(left, `<img${tag.join('')}>`);
  const styled = left.id ? styleLike(source.text(), left.id, freezeId) : source.text();
  // A video that has been moved or enlarged by then is held there.
  const { id } = clip.element;
  const reached = id ? valuesReached(findTimelineScript(html)?.text ?? '', id, at, curveOf) : {};
  const retimed = editTimelineScript(styled, (script) => {
    const moved = retimeClips(script, plans, source.page);
    return Object.keys(reached).length > 0 ? insertBaseSet(moved, idSelector(freezeId), 0, reached) : moved;
  });
  return { html: lengthen(retimed, freezeId), freezeId };
}

const timed = `[${ATTRIBUTE.start}]`;

/** The video, when it is on at that moment. */
function openClip(source: OpenSource, target: PatchTarget, at: number) {
  const element = source.find(target);
  if (element?.tagName !== 'video' || !element.getAttribute('src')) return null;
  const clip = clipsBeside(source, element).find((other) => other.element === element);
  return clip && at > clip.start + toleranceSeconds && at < clip.end - toleranceSeconds ? clip : null;
}

interface Placed {
  element: HtmlElement;
  /** Among all timed elements of the page. */
  place: number;
  /** Seconds on the clock of their composition. */
  start: number;
  end: number;
}

/** The clips of the same composition, in the order of the page. */
function clipsBeside(source: OpenSource, clip: HtmlElement): Placed[] {
  const resolver = createRuntimeStartTimeResolver({ documentRef: source.page });
  const around = compositionAround(clip);
  return source.page.querySelectorAll(timed).flatMap((element, place) => {
    if (compositionAround(element) !== around) return [];
    const start = resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element);
    return [{ element, place, start, end: start + (resolver.resolveDurationForElement(element) ?? 0) }];
  });
}

/** The clip itself, and those that are linked to it. */
function goingAlong(source: OpenSource, clip: HtmlElement): HtmlElement[] {
  const names = [ATTRIBUTE.link, ATTRIBUTE.audioPair].filter((name) => clip.getAttribute(name));
  const linked = clipsBeside(source, clip).filter(({ element }) =>
    names.some((name) => element.getAttribute(name) === clip.getAttribute(name)),
  );
  return [clip, ...linked.map(({ element }) => element)];
}

/** Whether it begins where another one ends that makes room itself: then it has moved already. */
function follows(
  source: OpenSource,
  element: HtmlElement,
  at: number,
  isOnRows: (of: HtmlElement) => boolean,
): boolean {
  const expression = parseStartExpression(element.getAttribute(ATTRIBUTE.start));
  if (expression?.kind !== 'reference') return false;
  const named = source.page.getElementById(expression.refId);
  const clip = named && clipsBeside(source, element).find((other) => other.element === named);
  return Boolean(clip && isOnRows(clip.element) && clip.start >= at - toleranceSeconds);
}

function rateOf(element: HtmlElement) {
  try {
    const { lanes } = parseAutomationFile(element.getAttribute(ATTRIBUTE.automation) ?? '{"version":1,"lanes":[]}');
    return lanes.find(({ target }) => target === 'rate') ?? readElementPlaybackRate(element);
  } catch {
    return readElementPlaybackRate(element);
  }
}

const copied = [
  'style',
  'width',
  'height',
  ATTRIBUTE.colorGrading,
  ATTRIBUTE.colorGroup,
  ATTRIBUTE.visualEffects,
  ATTRIBUTE.link,
  ATTRIBUTE.room,
] as const;

const copiedFrom = (element: HtmlElement) =>
  Object.fromEntries(
    copied.flatMap((name) => (element.hasAttribute(name) ? [[name, element.getAttribute(name)!]] : [])),
  );

/** The composition lasts as long as the last of its clips. */
function lengthen(html: string, clipId: string): string {
  const source = openSource(html);
  const clip = source.page.getElementById(clipId)!;
  const root = compositionAround(clip) as HtmlElement | null;
  const duration = parseNumeric(root?.getAttribute(ATTRIBUTE.duration));
  const end = Math.max(...clipsBeside(source, clip).map((other) => other.end));
  if (!root || duration === null || end <= duration + toleranceSeconds) return html;
  source.setAttribute(root, ATTRIBUTE.duration, String(roundForSource(end)));
  return source.text();
}
