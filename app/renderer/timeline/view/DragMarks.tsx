/*
 * Draws the guides of a drag over the rows: the snap line, the line between two rows where a new
 * one would open, the dashed target below the last row, and the chosen range. All of it is read
 * from the drag preview and the stretch tool, and nothing here takes the pointer.
 */
import { useStretchHand } from '../../comments/drawStretch.ts';
import { useFilmState } from '../../studio/FilmContext.ts';
import type { RowGeometry } from '../../studio/tracks/rowGeometry.ts';
import { ROW_GAP } from '../../studio/tracks/rowGeometry.ts';
import { ChosenRange } from './ChosenRange.tsx';
import { useDragPreview } from './dragPreview.ts';

/** Why a dragged clip jumps, and where a new row would open for it. */
export function DragMarks({ geometry }: { geometry: RowGeometry }) {
  const caught = useStretchHand(({ at, snapped }) => (snapped ? at : null));
  // A clip's snap comes before that of a stretch being drawn. With `??` a snap at second 0 still
  // counts.
  const snapTime = useDragPreview((drag) => drag.snapTime) ?? caught;
  // The line for it is centred in the gap above that place: half a gap up, and one pixel more for
  // half its own thickness.
  const insertRow = useDragPreview((drag) => drag.insertRow);
  const locked = useFilmState(({ locks }) => locks.timelineLocked);
  // Wants a sign that the drag goes across rows, a lift being enough. A plain trim has none, so
  // the target stays away. Row 0 counts, as the test is against null.
  const mayOpenRow = useDragPreview(
    ({ clips, insertRow: between, row }) =>
      between !== null || row !== null || [...clips.values()].some(({ lift }) => lift !== undefined),
  );
  return (
    <>
      {mayOpenRow && !locked && (
        <div
          aria-hidden
          data-new-track-target
          className="pointer-events-none absolute inset-x-0 flex h-5 rounded-clip border border-dashed border-line-strong text-micro text-ink-3"
          style={{ top: geometry.height }}
        >
          <span className="sticky left-0 w-(--headers) pl-2">New track</span>
        </div>
      )}
      <div className="pointer-events-none absolute inset-y-0 right-0 left-(--headers) z-3">
        <ChosenRange className="border-x border-(--timeline-accent) bg-(--timeline-accent)/10" />
        {snapTime !== null && (
          <i
            className="absolute inset-y-0 w-px bg-ink"
            data-timeline-snap
            style={{ left: `calc(var(--pps) * ${snapTime} * 1px)` }}
          />
        )}
        {insertRow !== null && (
          <i
            className="absolute inset-x-0 h-0.5 rounded-full bg-(--timeline-accent)"
            data-timeline-insert={insertRow}
            style={{ top: geometry.getPlaceTop(insertRow) - ROW_GAP / 2 - 1 }}
          />
        )}
      </div>
    </>
  );
}
