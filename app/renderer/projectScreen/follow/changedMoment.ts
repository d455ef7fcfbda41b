import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { diffTexts } from '../../studio/preview/diffTexts.ts';

type ClipFacts = Pick<TimelineElement, 'vnaId' | 'start' | 'duration' | 'track'>;

export interface FilmText {
  html: string;
  clips: readonly ClipFacts[];
}

/**
 * Where in the film a person sees what has changed in its page: in the middle of the first clip that is new, has other
 * times, or holds something that looks or reads otherwise. Null: nowhere in particular.
 */
export function changedMoment(before: FilmText, after: FilmText): Seconds | null {
  const known = new Map(before.clips.map((clip) => [clip.vnaId, clip]));
  const inside = changedInside(before.html, after.html);
  const changed = after.clips.filter((clip) => {
    const was = known.get(clip.vnaId);
    const isMoved = !was || was.start !== clip.start || was.duration !== clip.duration || was.track !== clip.track;
    return clip.duration > 0 && (isMoved || (clip.vnaId !== undefined && inside.has(clip.vnaId)));
  });
  // What has become of the whole film is seen where the person is.
  if (changed.length === 0 || (changed.length === after.clips.length && changed.length > 1)) return null;
  const [first] = changed.toSorted((one, other) => one.start - other.start);
  return first!.start + first!.duration / 2;
}

/** Edit ids of all that has changed in place, and of what it lies in. */
function changedInside(before: string, after: string): Set<string> {
  const changed = new Set(diffTexts(before, after)?.elements.map(({ vnaId }) => vnaId));
  const around = new Set<string>();
  if (changed.size === 0) return around;
  for (const element of elementsIn(new HtmlDocument(after).documentElement)) {
    if (!changed.has(element.getAttribute(names.editId) ?? '')) continue;
    for (let at: HtmlElement | null = element; at; at = at.parentElement) {
      const id = at.getAttribute(names.editId);
      if (id !== null) around.add(id);
    }
  }
  return around;
}
