/*
 * Draws one row of the timeline: its header, its clips and the marks laid over them. Only clips
 * near the drawn stretch of time get an element, found through an index of the row. A few others
 * are kept although they are far away, because removing their elements would break off what the
 * person is doing with them.
 */
import { memo, useMemo } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { clipsBetween, indexClips } from '../../studio/tracks/clipIndex.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { RowSeams } from '../transitions/RowSeams.tsx';
import { ClipView } from './ClipView.tsx';
import { useDragPreview } from './dragPreview.ts';
import { Gaps } from './Gaps.tsx';
import { ScriptSpans } from './ScriptSpans.tsx';
import { TabEditMarks } from './TabEditMarks.tsx';
import { TrackHeader } from './TrackHeader.tsx';
import type { DrawnTime } from './useDrawnTime.ts';

interface LaneProps extends Pick<DrawnTime, 'from' | 'to'> {
  row: TrackRow;
  height: number;
  /** The clip that the Tab key reaches. */
  reachable: string | undefined;
}

export const Lane = memo(function Lane({ row, height, reachable, from, to }: LaneProps) {
  // Depends on the row alone, so scrolling, which moves `from` and `to`, searches the same index
  // again instead of building a new one.
  const index = useMemo(() => indexClips(row.clips), [row]);
  const takes = useDragPreview((drag) => drag.row === row.index);
  // What is chosen, reached by keys or under the hand keeps its element, or scrolling would end the drag and lose the focus.
  const held = useStudio(({ selectedElementId }) => selectedElementId);
  // The keys are joined into one string because the store compares results by identity: a new
  // array would count as a change each time. A key must therefore contain no line break.
  const dragged = useDragPreview(({ clips }) =>
    clips.size > 0 ? row.clips.flatMap((clip) => (clips.has(keyOf(clip)) ? keyOf(clip) : [])).join('\n') : '',
  );
  const near = clipsBetween(index, from, to);
  const pinned = new Set([held, reachable, ...dragged.split('\n')]);
  // Clips already in `near` are left out, or the same key would be drawn twice.
  const far = row.clips.filter((clip) => pinned.has(keyOf(clip)) && !near.includes(clip));
  return (
    <div role="row" data-timeline-row={row.index} data-cast={row.cast} className="flex" style={{ height }}>
      <TrackHeader row={row} />
      <div
        className="relative flex-1 rounded-[5px] bg-sunk data-takes:inset-ring data-takes:inset-ring-line-strong"
        data-takes={takes ? '' : undefined}
      >
        <Gaps row={row} />
        {[...near, ...far].map((clip) => (
          <ClipView
            key={keyOf(clip)}
            clip={clip}
            reachable={keyOf(clip) === reachable}
            isNamed={row.cast === undefined}
          />
        ))}
        <ScriptSpans row={row} />
        <RowSeams row={row} height={height} />
        <TabEditMarks row={row} />
      </div>
    </div>
  );
});
