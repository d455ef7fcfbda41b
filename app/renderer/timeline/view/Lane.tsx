import { memo, useMemo } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { clipsBetween, indexClips } from '../../studio/tracks/clipIndex.ts';
import { rowHeights, ROW_GAP } from '../../studio/tracks/rowGeometry.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { ClipView } from './ClipView.tsx';
import { useDragPreview } from './dragPreview.ts';
import { TrackHeader } from './TrackHeader.tsx';
import type { VisibleTime } from './useVisibleTime.ts';

interface LaneProps extends VisibleTime {
  row: TrackRow;
  /** The clip that the Tab key reaches. */
  reachable: string | undefined;
}

export const Lane = memo(function Lane({ row, reachable, from, to }: LaneProps) {
  const index = useMemo(() => indexClips(row.clips), [row]);
  const takes = useDragPreview((drag) => drag.row === row.index);
  // A chosen or dragged clip keeps its element, or the drag would lose it by scrolling.
  const held = useStudio(({ selectedElementId }) => selectedElementId);
  const clips = clipsBetween(index, from, to);
  const chosen = row.clips.find((clip) => keyOf(clip) === held);
  const shown = chosen && !clips.includes(chosen) ? [...clips, chosen] : clips;
  return (
    <div
      role="row"
      data-timeline-row={row.index}
      className="flex"
      style={{ height: rowHeights[row.kind], marginBottom: ROW_GAP }}
    >
      <TrackHeader row={row} />
      <div
        className="relative flex-1 rounded-[5px] bg-sunk data-takes:inset-ring data-takes:inset-ring-line-strong"
        data-takes={takes ? '' : undefined}
      >
        {shown.map((clip) => (
          <ClipView key={keyOf(clip)} clip={clip} reachable={keyOf(clip) === reachable} />
        ))}
      </div>
    </div>
  );
});
