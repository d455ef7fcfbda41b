import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { nearestFreeDelta, passNeighbours, rowAtPointer, type Passing, type RowTarget } from './clipMoves.ts';
import { snapClipStart, type SnapTarget } from './snapping.ts';
import type { Placed } from './stacking.ts';
import type { TrackRow } from './trackRows.ts';
import { endOf } from './trims.ts';

interface Dragged {
  /** Under the hand. */
  clip: TimelineElement;
  /** All that go with it, itself among them. Those of its row go to another row with it, the others keep theirs. */
  moving: readonly TimelineElement[];
  standing: readonly TimelineElement[];
  rows: readonly TrackRow[];
  targets: readonly SnapTarget[];
  pixelsPerSecond: number;
}

export interface DragPlan {
  delta: Seconds;
  target: RowTarget;
  /** Neighbours that make room. */
  passing: Passing | null;
  snapTime: Seconds | null;
}

/** Where clips land that a hand, or a key, has taken to a time and a row. They come to lie on no other. */
export function planDrag(
  { clip, moving, standing, rows, targets, pixelsPerSecond }: Dragged,
  wanted: { start: Seconds; row: number },
): DragPlan {
  const snapped = snapClipStart(wanted.start, clip.duration, targets, pixelsPerSecond);
  const by = snapped.start - clip.start;
  const riders = moving.filter(({ track }) => track === clip.track);
  const stay: RowTarget = { row: clip.track, insertRow: null };

  function enter(target: RowTarget): Seconds | null {
    // A new row is free, and has no number yet.
    const track = target.insertRow === null ? target.row : -1;
    const met = moving.filter((one) => one.track === track);
    if (riders.some((rider) => met.some((one) => rider.start < endOf(one) && endOf(rider) > one.start))) return null;
    const there = moving.map((one) => (one.track === clip.track ? { ...one, track } : one));
    const delta = nearestFreeDelta(there, standing, by, { entersRow: track });
    // A row without room near the hand does not take them.
    return Math.abs(delta - by) > clip.duration / 2 ? null : delta;
  }

  const aimed = rowAtPointer(clip, wanted.row, rows, riders.length);
  const entered = aimed.insertRow === null && aimed.row === clip.track ? null : enter(aimed);
  const target = entered === null ? stay : aimed;
  const passing = target === stay ? passNeighbours(clip, wanted.start, moving, standing) : null;
  const delta = entered ?? passing?.delta ?? nearestFreeDelta(moving, standing, by);
  const isCaught = Math.abs(clip.start + delta - snapped.start) < 0.001;
  return { delta, target, passing, snapTime: isCaught ? snapped.snapTime : null };
}

/** The starts of all clips that a drag changes, by key. */
export function startsAfter({ delta, passing }: DragPlan, moving: readonly TimelineElement[]): Map<string, Seconds> {
  return new Map([...moving.map((clip) => [keyOf(clip), clip.start + delta] as const), ...(passing?.starts ?? [])]);
}

/** Where these clips come to stand, for what lies in front of what. */
export function placesAfter(
  plan: DragPlan,
  { track }: TimelineElement,
  moving: readonly TimelineElement[],
  elements: readonly TimelineElement[],
): Map<string, Placed> {
  const { row, insertRow } = plan.target;
  const starts = startsAfter(plan, moving);
  return new Map(
    elements.flatMap((clip) => {
      const start = starts.get(keyOf(clip));
      if (start === undefined) return [];
      const rides = clip.track === track && moving.includes(clip);
      const place = {
        start,
        duration: clip.duration,
        row: rides ? (insertRow === null ? row : insertRow - 0.5) : clip.track,
      };
      return [[keyOf(clip), place] as const];
    }),
  );
}
