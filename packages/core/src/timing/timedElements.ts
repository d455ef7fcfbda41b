import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { readClipTiming } from './clipTiming.ts';
import { readElementPlaybackRate, readMediaStart } from './mediaTiming.ts';
import { compositionAround, createRuntimeStartTimeResolver } from './startTimeResolver.ts';

/** Seconds on the page's own clock. Length and end are null where only its file, or playing the page, can tell. */
export interface TimedElement {
  element: HtmlElement;
  start: number;
  duration: number | null;
  end: number | null;
  trackIndex: number;
  mediaStart: number;
  playbackRate: number;
}

/** The clips and media of a page as it is written, in its order. Its root is none; hidden ones are among them. */
export function timedElementsOf(page: HtmlDocument): TimedElement[] {
  const times = createRuntimeStartTimeResolver({ documentRef: page });
  return page
    .querySelectorAll(`[${ATTRIBUTE.start}], video, audio`)
    .filter((element) => !element.hasAttribute(ATTRIBUTE.compositionId) || compositionAround(element) !== null)
    .map((element) => {
      const [start, duration] = [times.resolveMediaStartForElement(element), times.resolveDurationForElement(element)];
      return {
        element,
        start,
        duration,
        end: duration === null ? null : start + duration,
        trackIndex: readClipTiming(element).trackIndex,
        mediaStart: readMediaStart(element),
        playbackRate: readElementPlaybackRate(element),
      };
    });
}
