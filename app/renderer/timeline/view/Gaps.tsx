/*
 * Draws the gaps of a row as faint blocks behind its clips, but only while exactly one clip is
 * chosen, it lies on this row and nothing is being dragged.
 */
import type { Span } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { gapsOf } from '../../studio/tracks/gaps.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { useDragPreview } from './dragPreview.ts';

const none: Span[] = [];

/** The free room beside the one clip that is chosen: what it could grow into, or what could close up. */
export function Gaps({ row }: { row: TrackRow }) {
  const duration = usePlayer((player) => player.duration);
  const isDragging = useDragPreview((drag) => drag.clips.size > 0);
  const isChosen = useStudio(
    ({ selectedElementIds, selectedElementId }) =>
      selectedElementIds.size === 1 && row.clips.some((clip) => keyOf(clip) === selectedElementId),
  );
  const gaps = isChosen && !isDragging ? gapsOf(row.clips, duration) : none;
  // Times are multiplied by `--pps` in CSS, so a change of scale moves the blocks without a new
  // render. At 100, a gap from 2 to 5 starts at 200px and is 300px wide.
  return gaps.map(({ start, end }) => (
    <i
      key={start}
      aria-hidden
      data-timeline-gap
      className="pointer-events-none absolute inset-y-0 rounded-clip bg-hover"
      style={{ left: `calc(var(--pps) * ${start} * 1px)`, width: `calc(var(--pps) * ${end - start} * 1px)` }}
    />
  ));
}
