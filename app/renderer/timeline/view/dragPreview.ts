import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import type { SnapType } from '../../studio/tracks/snapping.ts';
import type { TrimEdge } from '../../studio/tracks/trims.ts';

interface DraggedClip {
  start: Seconds;
  duration: Seconds;
  /** Pixels by which it follows the hand up or down. */
  lift?: number;
  /** Pixels by which its recording has moved within it. */
  slipped?: number;
}

interface DragPreview {
  /** By clip key; clips that are not dragged are not in it. */
  clips: ReadonlyMap<string, DraggedClip>;
  /** What the moving edge has jumped onto. */
  snapTime: Seconds | null;
  snapType: SnapType | null;
  /** The clip under the hand as it was, and what one of its edges has come to. */
  trim: { clip: TimelineElement; edge: TrimEdge; duration: Seconds } | null;
  /** The row that would take the clip, and the place where a new one would open. */
  row: number | null;
  insertRow: number | null;
}

const atRest: DragPreview = {
  clips: new Map(),
  snapTime: null,
  snapType: null,
  trim: null,
  row: null,
  insertRow: null,
};

/** What a drag on the timeline shows until it is written. Only the clips under the hand draw themselves anew. */
export const useDragPreview = create<DragPreview>(() => atRest);

export const showDrag = (preview: Partial<DragPreview>) => useDragPreview.setState({ ...atRest, ...preview });
export const endDrag = () => useDragPreview.setState(atRest);
