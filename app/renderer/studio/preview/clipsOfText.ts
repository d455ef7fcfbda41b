import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { timedElementsOf } from '@vantora/core/timing/timedElements.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';

/**
 * The clips of a page as its text has them, for a timeline that does not wait until the film is loaded anew. What only
 * the film can tell of them is as it was `known`; a clip that nobody has seen comes with the film.
 */
export function clipsOfText(html: string, known: Iterable<TimelineElement>): TimelineElement[] {
  const byName = new Map([...known].flatMap((clip) => [[clip.domId, clip] as const, [clip.vnaId, clip] as const]));
  return timedElementsOf(new HtmlDocument(html)).flatMap(({ element, start, duration, trackIndex, ...played }) => {
    const clip = byName.get(element.getAttribute(names.editId) ?? '') ?? byName.get(element.id);
    if (!clip) return [];
    const { hidden: _hidden, timelineLocked: _locked, ...rest } = clip;
    return {
      ...rest,
      start: start + (clip.parentCompositionStart ?? 0),
      duration: duration ?? clip.duration,
      authoredTrack: trackIndex,
      ...(clip.playbackStart !== undefined && { playbackStart: played.mediaStart }),
      ...(clip.playbackRate !== undefined && { playbackRate: played.playbackRate }),
      ...(element.hasAttribute(names.hidden) && { hidden: true as const }),
      ...(element.hasAttribute(names.locked) && { timelineLocked: true as const }),
    };
  });
}
