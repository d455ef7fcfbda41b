import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { isSound } from './clipKind.ts';
import type { RowTarget } from './clipMoves.ts';
import { rowsOf } from './trackRows.ts';

/**
 * The row on which a clip tells what the picture shows once it has passed another one: the next over it (or under it) that has
 * room at its time, or a new one. Null where the rows say so already.
 */
export function laneForStacking(
  clip: TimelineElement,
  crossed: TimelineElement,
  isForward: boolean,
  elements: readonly TimelineElement[],
): RowTarget | null {
  const step = isForward ? -1 : 1;
  const isBeside = clip.sourceFile === crossed.sourceFile && clip.stackingContextId === crossed.stackingContextId;
  const isTold = (crossed.track - clip.track) * step < 0;
  if (isSound(clip) || isSound(crossed) || !isBeside || isTold || clip.duration <= 0) return null;
  const next = rowsOf(elements)[crossed.track + step];
  const hasRoom = next?.clips.every(
    (other) =>
      other === clip || other.start >= clip.start + clip.duration || other.start + other.duration <= clip.start,
  );
  if (next && !next.sound && hasRoom) return next.index === clip.track ? null : { row: next.index, insertRow: null };
  return { row: clip.track, insertRow: isForward ? crossed.track : crossed.track + 1 };
}
