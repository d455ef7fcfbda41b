import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../../contract/names.ts';
import { readClipTiming } from '../../timing/clipTiming.ts';
import { compositionAround } from '../../timing/startTimeResolver.ts';

/** For how long a clip without a length shows. */
const usualSeconds = 3;

export interface ShownTiming {
  /** Null where it cannot be read. */
  start: number | null;
  /** Null: until the end. */
  duration: number | null;
  trackIndex: number;
}

/** When a picture is seen, on the clock of its composition: by its own times, or by those of the group that it is in. */
export function shownTiming(page: HtmlDocument, element: HtmlElement, seen: readonly string[] = []): ShownTiming {
  const own = readClipTiming(element);
  if (element.hasAttribute(ATTRIBUTE.start)) {
    const { duration, start, trackIndex } = readClipTiming(element, {
      resolveReferenceEnd(id) {
        const other = seen.includes(id) ? null : page.getElementById(id);
        const timing = other && shownTiming(page, other, [...seen, id]);
        return timing && timing.start !== null ? timing.start + (timing.duration ?? 0) : null;
      },
    });
    return { start, duration: duration ?? usualSeconds, trackIndex };
  }
  const root = compositionAround(element);
  for (let around = element.parentElement; around && around !== root; around = around.parentElement) {
    if (!around.hasAttribute(ATTRIBUTE.start)) continue;
    const group = shownTiming(page, around, seen);
    return { ...group, trackIndex: own.trackIndex || group.trackIndex };
  }
  return { start: 0, duration: null, trackIndex: own.trackIndex };
}

/** The next track above on which no other clip shows in that time. */
export const freeTrackAbove = (page: HtmlDocument, element: HtmlElement, timing: ShownTiming): number =>
  freeTracks(page, element, timing)(timing.trackIndex + 1);

/** The nearest below; where all are taken, the next above: what lies on what is told by the page, not by its tracks. */
export function freeTrackBelow(page: HtmlDocument, element: HtmlElement, timing: ShownTiming): number {
  const next = freeTracks(page, element, timing);
  for (let track = timing.trackIndex - 1; track >= 0; track -= 1) if (next(track) === track) return track;
  return next(timing.trackIndex + 1);
}

function freeTracks(page: HtmlDocument, element: HtmlElement, timing: ShownTiming): (from: number) => number {
  const root = compositionAround(element);
  const end = (of: ShownTiming) => (of.duration === null ? Infinity : of.start! + of.duration);
  const taken = new Set(
    page.querySelectorAll(`[${ATTRIBUTE.start}]`).flatMap((clip) => {
      if (compositionAround(clip) !== root) return [];
      const other = shownTiming(page, clip);
      const overlaps = other.start !== null && other.start < end(timing) && timing.start! < end(other);
      return overlaps ? other.trackIndex : [];
    }),
  );
  return (from) => {
    let track = from;
    while (taken.has(track)) track += 1;
    return track;
  };
}
