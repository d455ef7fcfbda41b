import type { Point, Size } from '@vantora/studio-contracts/units.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { PreviewLink } from '../player/previewLink.ts';
import { collectLayerTargets, type LayerTarget } from '../studio/layers/layerList.ts';
import { offCanvasLayers } from '../studio/layers/offCanvas.ts';
import { readElement, type Found } from '../studio/layers/selectElement.ts';
import { isInside } from './turnedBox.ts';

/** Cuts out all that is over the film. */
export const BESIDE_FILM =
  '[clip-path:polygon(evenodd,-900%_-900%,900%_-900%,900%_900%,-900%_900%,-900%_-900%,0_0,100%_0,100%_100%,0_100%,0_0)]';

/** Those that the hand can take hold of beside the film. A ground that reaches over all its edges is none. */
export const layersBeside = (layers: readonly LayerTarget[], film: Size): LayerTarget[] =>
  offCanvasLayers(layers, film).filter(
    ({ rect: { height, width, x, y } }) => x > 0 || y > 0 || x + width < film.width || y + height < film.height,
  );

/** What lies on top at a point beside the film, where the film itself tells of nothing. */
export async function elementBeside(
  link: PreviewLink,
  point: Point,
  { elements, film }: { elements: readonly TimelineElement[]; film: Size },
): Promise<Found | null> {
  if (isInside(point, { x: 0, y: 0, ...film })) return null;
  const top = layersBeside(await collectLayerTargets(link), film).findLast(({ rect }) => isInside(point, rect));
  return top ? readElement(link, top.handle, elements) : null;
}
