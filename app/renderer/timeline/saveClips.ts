import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf } from '../studio/clipKey.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { planMoves } from '../studio/tracks/clipMoves.ts';
import { placesAfter, type DragPlan } from '../studio/tracks/planDrag.ts';
import { stackingAfter, type Placed } from '../studio/tracks/stacking.ts';
import { pinScale } from '../studio/tracks/timelineScale.ts';
import { rowsOf } from '../studio/tracks/trackRows.ts';
import { planRippleAfterTrim, type Trim } from '../studio/tracks/trims.ts';

// What a hand or a key has done to clips becomes an edit here.

/** Times, rows and what lies in front of what change as one step of the history. */
let steps = 0;

export const nextStep = () => `clip-lane-move:${(steps += 1)}`;

function restack({ edits }: Film, placed: ReadonlyMap<string, Placed>, step?: string) {
  const order = stackingAfter(useStudio.getState().elements, placed);
  const together = step ?? (order.length > 0 ? nextStep() : undefined);
  return { together, follow: () => order.length > 0 && void edits.onStackingPatches(order, together!) };
}

/** Moves with the same `step` are undone together. */
export function saveMove(
  film: Film,
  clip: TimelineElement,
  moving: readonly TimelineElement[],
  plan: DragPlan,
  step?: string,
): void {
  const { elements } = useStudio.getState();
  const moves = planMoves({ dragged: clip, moving, elements, rows: rowsOf(elements), ...plan });
  if (moves === null) film.edits.onNotice('A locked clip would have to make room. Unlock it first.');
  if (!moves || moves.length === 0) return;
  pinScale(film.player.store.getState().duration);
  const { together, follow } = restack(film, placesAfter(plan, clip, moving, elements), step);
  void film.edits.onMoveElements(moves, together);
  follow();
}

/**
 * Clips behind them close up, where the person wants that; answers whether they do. `isFilled`: what they give up is
 * taken by others.
 */
export function saveTrims(film: Film, trims: readonly Trim[], { isFilled = false, step = '' } = {}): boolean {
  if (trims.length === 0) return false;
  const { elements, rippleEditEnabled } = useStudio.getState();
  const closing = rippleEditEnabled && !isFilled ? planRippleAfterTrim(elements, trims) : [];
  if (closing === null) film.edits.onNotice('Clip trimmed, but the gap could not be closed.');
  const starts = new Map(closing?.map(({ element, start }) => [keyOf(element), start]));
  const trimmed = new Set(trims.map(({ element }) => keyOf(element)));
  const changes = [
    ...trims.map((trim) => ({ ...trim, start: starts.get(keyOf(trim.element)) ?? trim.start })),
    ...(closing ?? [])
      .filter(({ element }) => !trimmed.has(keyOf(element)))
      .map(({ element, start }) => ({ element, start, duration: element.duration })),
  ];
  pinScale(film.player.store.getState().duration);
  const placed = changes.map(
    ({ element, start, duration }) => [keyOf(element), { start, duration, row: element.track }] as const,
  );
  const { together, follow } = restack(film, new Map(placed), step || undefined);
  void film.edits.onResizeElements(changes, together ? { coalesceKey: together } : {});
  follow();
  return starts.size > 0;
}
