import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { readElement, type Found } from '../../studio/layers/selectElement.ts';
import { boundsOf, isInLoop } from './strokeShape.ts';

/** Places that are looked at, across and down. */
const CELLS = 9;
/** More than these nobody means one by one. */
const MOST = 12;

/** What a loop was drawn around, in pixels of the film: neither the ground that it lies on, nor what it only touches. */
export async function thingsInLoop(
  link: PreviewLink,
  loop: Points,
  elements: readonly TimelineElement[],
): Promise<Found[] | null> {
  const { height, width, x, y } = boundsOf(loop);
  const cells = Array.from({ length: CELLS ** 2 }, (_, cell): Points[number] => [
    x + (((cell % CELLS) + 0.5) / CELLS) * width,
    y + ((Math.floor(cell / CELLS) + 0.5) / CELLS) * height,
  ]);
  const stacks = await link.request(
    'at',
    cells.filter(([left, top]) => isInLoop({ x: left, y: top }, loop)),
  );
  if (!stacks) return null;
  const tops = [...new Set(stacks.flatMap(([top]) => top ?? []))];
  const places = tops.length > 0 ? await link.request('probe', tops) : undefined;
  const around = tops.filter((_, place) => {
    const rect = places?.elements[place]?.rect;
    if (!rect || rect.width > 2 * width || rect.height > 2 * height) return false;
    return isInLoop({ x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 }, loop);
  });
  const found = await Promise.all(around.slice(0, MOST).map((handle) => readElement(link, handle, elements)));
  // Parts of one thing, such as its letters, are that thing.
  const byHandle = new Map(found.flatMap((one) => (one ? [[one.selection.handle, one] as const] : [])));
  return [...byHandle.values()];
}
