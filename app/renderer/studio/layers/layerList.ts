/*
 * Asks the preview frame for its layers and joins the answers into one flat list with depth,
 * source file and a key. The handles come first, since three of the four later questions are about
 * them; those four then run together. Their answers are matched by handle, except the ancestors,
 * which are matched by position.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Place } from '@vantora/studio-contracts/preview/requests.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { attributeOf, layerLabelOf } from './layerLabel.ts';

export interface LayerTarget extends PatchTarget, Place {
  /**
   * Made of the source file and the id, else the edit id, else the selector with its index, as in
   * `card.html#title` or `card.html#.row[2]`.
   */
  key: string;
  label: string;
  tagName: string;
  /** Among layers; 0 at the top. */
  depth: number;
  /**
   * Counts direct children among the listed layers, not deeper ones.
   */
  childCount: number;
}

/** Everything of the film that can be chosen, in the page's order. Empty where the frame does not answer. `within`: a group that was entered. */
export async function collectLayerTargets(
  link: Pick<PreviewLink, 'request'>,
  { limit = Infinity, within }: { limit?: number; within?: Handle } = {},
): Promise<LayerTarget[]> {
  // No answer becomes an empty list, and the limit cuts before anything is asked about the
  // handles.
  const handles = ((await link.request('layers', within)) ?? []).slice(0, limit);
  const [described, chains, probed, found] = await Promise.all([
    link.request('describe', handles),
    link.request('ancestors', handles),
    link.request('probe', handles),
    link.request('query', `[${names.editId}]`),
  ]);
  const listed = new Set(handles);
  // Ancestors that are not listed are left out, so depth has no gaps. The order matters: the first
  // one left is taken as the parent when children are counted.
  const above = new Map(handles.map((handle, at) => [handle, (chains?.[at] ?? []).filter((one) => listed.has(one))]));
  const places = new Map(probed?.elements.map((place) => [place.handle, place]));
  const sources = new Map(found?.matches.map(({ handle, source }) => [handle, source]));
  // The element's own source wins, then that of the first listed ancestor that has one, then the
  // film's page.
  const sourceOf = (handle: Handle) =>
    [handle, ...above.get(handle)!].map((one) => sources.get(one)).find(Boolean) ?? FILM_PAGE;

  return (described ?? []).flatMap((element) => {
    const { handle, selector, tag, matchesBefore } = element;
    const place = places.get(handle);
    // A layer without a measured place is skipped.
    if (!place || !listed.has(handle)) return [];
    const [id, vnaId, sourceFile] = [attributeOf(element, 'id'), attributeOf(element, names.editId), sourceOf(handle)];
    // Counts earlier matches in the same source file, because the index has to hold within that
    // file and not across the assembled page.
    const selectorIndex = matchesBefore?.find(({ source }) => source === sourceFile)?.count ?? 0;
    return {
      ...place,
      ...(id && { id }),
      ...(vnaId && { vnaId }),
      selector,
      selectorIndex,
      sourceFile,
      key: `${sourceFile}#${id ?? vnaId ?? `${selector}[${selectorIndex}]`}`,
      label: layerLabelOf(element),
      tagName: tag,
      depth: above.get(handle)!.length,
      childCount: [...above.values()].filter(([parent]) => parent === handle).length,
    };
  });
}
