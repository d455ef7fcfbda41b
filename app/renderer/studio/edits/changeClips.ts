import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseStartExpression } from '@vantora/core/contract/startExpression.ts';
import { retimeClips, type PositionPlan } from '@vantora/core/gsap/retimeTweens.ts';
import { readLanes } from '@vantora/core/lanes/automation.ts';
import { laneAfter, sourceTimeAt } from '@vantora/core/lanes/rateLane.ts';
import { openSource, type OpenSource } from '@vantora/core/source/openSource.ts';
import { endsWithFootage, endWithClips, lengthenFilm } from '@vantora/core/source/filmSize.ts';
import { editTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { writeClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { readMediaStart } from '@vantora/core/timing/mediaTiming.ts';
import { createRuntimeStartTimeResolver } from '@vantora/core/timing/startTimeResolver.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { ownSelectors } from '@vantora/sdk/session/elementOperations.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { fileOf, targetOf } from '../clipKey.ts';
import type { AttributesAhead } from '../preview/showChanges.ts';
import { notInItsFile } from './clipSteps.ts';

/** What a clip is to be; what is absent stays. Times are the film's. */
export interface ClipChange {
  clip: TimelineElement;
  start?: Seconds;
  duration?: Seconds;
  /** The number its file is to say. */
  track?: number;
  playbackStart?: Seconds;
  /** Null: none. */
  audioGroup?: string | null;
}

/**
 * Writes new times and rows of clips into their file's text. Tweens go along: they move with their clip, and stretch with
 * it. Every value is computed from what the text says now, so that the same change twice is the same as once.
 */
export function changeClips(html: string, changes: readonly ClipChange[]): string {
  const source = openSource(html);
  const resolver = createRuntimeStartTimeResolver({ documentRef: source.page });
  const plans: PositionPlan[] = [];
  const isLed = changes.every(({ clip }) => fileOf(clip) === FILM_PAGE) && endsWithFootage(source);
  const followers = new Map(
    source.page
      .querySelectorAll(`[${names.start}]`)
      .filter((element) => parseStartExpression(element.getAttribute(names.start))?.kind === 'reference')
      .map((element) => [element, resolver.resolveStartForElement(element)]),
  );

  for (const { clip, start, duration, track, playbackStart, audioGroup } of changes) {
    if (![start ?? 0, duration ?? 0].every(Number.isFinite)) {
      console.warn(`[Timeline] non-finite timing (start=${start}, duration=${duration}). Patch skipped`);
      continue;
    }
    const target = targetOf(clip);
    const element = target && source.find(target);
    if (!element) throw notInItsFile(clip);
    followers.delete(element);
    const was = {
      start: resolver.resolveStartForElement(element) - resolver.resolveHostStartForElement(element),
      duration: resolver.resolveDurationForElement(element) ?? clip.duration,
    };
    const now = {
      start: start === undefined ? was.start : startInFile(clip, start),
      duration: duration === undefined ? was.duration : roundForSource(duration),
    };
    writeClipTiming(source.writable(element), {
      // A start that was written as "after the intro" stays so until it is moved.
      ...(now.start !== roundForSource(was.start) && { start: now.start }),
      ...(duration !== undefined && { duration: now.duration }),
      ...(track !== undefined && { trackIndex: track }),
    });
    const isMoved = [now.start - was.start, now.duration - was.duration].some((by) => roundForSource(by) !== 0);
    const goesAlone = !changes.some(({ clip: other }) => other !== clip && /^(?:video|audio)$/.test(other.tag));
    // Where a hand has put it, it stays. Moved along with its recording, it goes on following the words.
    if (isMoved && goesAlone) source.setAttribute(element, WORD_ATTRIBUTES.pin, null);
    if (playbackStart !== undefined) {
      const isTrim = duration !== undefined;
      const played = isTrim ? trimLanes(source, element, was.duration - now.duration) : undefined;
      source.setAttribute(element, playbackStartName(clip), String(roundForSource(played ?? playbackStart)));
    }
    if (audioGroup !== undefined) source.setAttribute(element, names.audioGroup, audioGroup);
    // What the film's end has cut off so far stays cut off.
    const end = now.start + (duration ?? clip.duration);
    if (end > was.start + clip.duration) lengthenFilm(source, end);
    const [selector] = ownSelectors(element);
    if (selector) plans.push(planTweens(selector, was, now));
  }
  // What begins where a changed clip ends has come along.
  const resolved = createRuntimeStartTimeResolver({ documentRef: source.page });
  for (const [element, start] of followers) {
    const [selector] = ownSelectors(element);
    const delta = roundForSource(resolved.resolveStartForElement(element) - start);
    if (selector) plans.push({ kind: 'shift', targetSelector: selector, delta });
  }
  endWithClips(source, isLed);
  return editTimelineScript(source.text(), (script) => retimeClips(script, plans, source.page));
}

/**
 * What changes over a clip's time belongs to what it plays, and stays there when seconds are trimmed off its beginning.
 * Answers the second of its file at which it then begins, where its speed changes.
 */
function trimLanes(source: OpenSource, element: HtmlElement, trimmed: Seconds): Seconds | undefined {
  const lanes = readLanes(element.getAttribute(names.automation));
  const speed = lanes.find(({ target, points }) => target === 'rate' && points.length > 0);
  const played = speed && Math.max(0, readMediaStart(element) + sourceTimeAt(speed, trimmed));
  if (lanes.length > 0 && roundForSource(trimmed) !== 0) {
    const rest = lanes.map((lane) => laneAfter(lane, trimmed));
    source.setAttribute(element, names.automation, JSON.stringify({ version: 1, lanes: rest }));
  }
  return played;
}

/** The times that {@link changeClips} is going to write, as far as they can be told without reading the file. */
export function timesAhead({ clip, start, duration, playbackStart }: ClipChange): AttributesAhead[] {
  const times: [name: string, was: Seconds | undefined, now: Seconds | undefined][] = [
    [names.start, startInFile(clip, clip.start), start === undefined ? undefined : startInFile(clip, start)],
    [names.duration, clip.duration, duration],
    [playbackStartName(clip), clip.playbackStart, playbackStart],
  ];
  if (!clip.vnaId || !times.every(([, , now = 0]) => Number.isFinite(now))) return [];
  const attributes = times.flatMap(([name, was = 0, now = was]): AttributesAhead['attributes'] =>
    roundForSource(now) === roundForSource(was) ? [] : [[name, String(roundForSource(now))]],
  );
  return attributes.length > 0 ? [{ path: fileOf(clip), vnaId: clip.vnaId, attributes }] : [];
}

const startInFile = (clip: TimelineElement, start: Seconds) =>
  Math.max(0, roundForSource(start - (clip.parentCompositionStart ?? 0)));

const playbackStartName = (clip: TimelineElement) =>
  clip.playbackStartAttr === 'playback-start' ? names.playbackStart : names.mediaStart;

function planTweens(
  targetSelector: string,
  was: { start: Seconds; duration: Seconds },
  now: { start: Seconds; duration: Seconds },
): PositionPlan {
  if (roundForSource(was.duration) === now.duration || !(was.duration > 0)) {
    return { kind: 'shift', targetSelector, delta: roundForSource(now.start - was.start) };
  }
  return {
    kind: 'scale',
    targetSelector,
    oldStart: was.start,
    oldDuration: was.duration,
    newStart: now.start,
    newDuration: now.duration,
  };
}
