/*
 * While an edge is dragged and has caught something, draws a flag with the time and words for what
 * was caught. Both come from the shared drag preview.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { SnapType } from '../../studio/tracks/snapping.ts';
import { useDragPreview } from './dragPreview.ts';

/**
 * As a Record over SnapType, this fails to compile when a new type has no words.
 */
const caught: Record<SnapType, string> = {
  beat: 'on the beat',
  'clip-edge': 'at a cut',
  playhead: 'at the playhead',
};

/** On the ruler, above the line: when it is, and what the moving edge has caught. */
export function SnapFlag() {
  const time = useDragPreview((drag) => drag.snapTime);
  const type = useDragPreview((drag) => drag.snapType);
  // Compared with null and not by truth, so that a catch at 0 seconds still shows its flag.
  if (time === null || type === null) return null;
  return (
    <span
      data-timeline-flag
      className="figures pointer-events-none absolute -top-px z-8 -translate-x-1/2 rounded-[5px] bg-ink px-2 py-0.5 text-tool whitespace-nowrap text-ground"
      style={{ left: `calc(var(--pps) * ${time} * 1px)` }}
    >
      <b className="font-medium">{filmTime(time, 1)}</b> <span className="ml-1 opacity-65">{caught[type]}</span>
    </span>
  );
}
