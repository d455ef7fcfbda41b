import type { OpenSource } from '@vantora/core/source/openSource.ts';
import { compositionAround } from '@vantora/core/timing/startTimeResolver.ts';
import { timedElementsOf } from '@vantora/core/timing/timedElements.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';

/** Puts a clip into a page in front of those on its row and below, and behind those above: what is later in a page covers the rest. */
export function insertInRow(source: OpenSource, root: HtmlElement, markup: string, track: number): void {
  const timed = timedElementsOf(source.page).filter(({ element }) => element.localName !== 'audio');
  const all = new Set(timed.map(({ element }) => element));
  const isInClip = ({ parentElement }: HtmlElement): boolean =>
    parentElement !== null && (all.has(parentElement) || isInClip(parentElement));
  const clips = timed.filter(({ element }) => compositionAround(element) === root && !isInClip(element));
  const [above] = clips.filter(({ trackIndex }) => trackIndex > track);
  const below = clips.findLast(({ trackIndex }) => trackIndex <= track);
  if (!above) source.insertInside(root, `  ${markup}\n    `);
  else if (below) source.insertAfter(below.element, markup);
  else source.insertBefore(above.element, markup);
}
