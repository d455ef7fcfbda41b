import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';

export type SnapType = 'beat' | 'clip-edge' | 'playhead';

export interface SnapTarget {
  time: Seconds;
  type: SnapType;
}

export interface Snapped {
  start: Seconds;
  /** Where the line is drawn that says why; null: nothing drew the clip. */
  snapTime: Seconds | null;
}

/** Pixels from which a clip jumps onto a target. */
const SNAP_DISTANCE = 8;
/** A beat that is so close to an edge would leave a frame with nothing in it. */
const FRAME: Seconds = 1 / 24;
const rank: Record<SnapType, number> = { beat: 0, 'clip-edge': 1, playhead: 2 };

export const toMillisecond = (seconds: Seconds): Seconds => Math.round(seconds * 1000) / 1000;

/** Edges and beats of the clips that stand still, and the playhead; one for each millisecond. */
export function collectSnapTargets(
  elements: readonly TimelineElement[],
  moving: ReadonlySet<string>,
  playhead: Seconds | null,
  beatsOf: (element: TimelineElement) => readonly Seconds[] = () => [],
): SnapTarget[] {
  const targets = new Map<Seconds, SnapType>();
  const offer = (time: Seconds, type: SnapType) => {
    if (!Number.isFinite(time) || time < 0) return;
    const at = toMillisecond(time);
    const known = targets.get(at);
    if (known === undefined || rank[type] > rank[known]) targets.set(at, type);
  };
  for (const element of elements) {
    if (moving.has(keyOf(element))) continue;
    offer(element.start, 'clip-edge');
    offer(element.start + element.duration, 'clip-edge');
    for (const beat of beatsOf(element)) offer(beat, 'beat');
  }
  if (playhead !== null) offer(playhead, 'playhead');
  const edges = [...targets].filter(([, type]) => type !== 'beat');
  return [...targets]
    .filter(([time, type]) => type !== 'beat' || !edges.some(([edge]) => Math.abs(edge - time) < FRAME))
    .map(([time, type]) => ({ time, type }))
    .sort((one, other) => one.time - other.time);
}

export function nearestTarget(
  time: Seconds,
  targets: readonly SnapTarget[],
  pixelsPerSecond: number,
): Seconds | undefined {
  const reach = SNAP_DISTANCE / Math.max(pixelsPerSecond, 1);
  let best: Seconds | undefined;
  for (const target of targets) {
    const distance = Math.abs(target.time - time);
    if (distance <= reach && (best === undefined || distance < Math.abs(best - time))) best = target.time;
  }
  return best;
}

/** What stands there; null where nothing does. */
export function typeOfTarget(time: Seconds | null, targets: readonly SnapTarget[]): SnapType | null {
  return targets.find((target) => target.time === time)?.type ?? null;
}

/** Draws a moved clip with whichever of its edges is nearer to a target. */
export function snapClipStart(
  start: Seconds,
  duration: Seconds,
  targets: readonly SnapTarget[],
  pixelsPerSecond: number,
): Snapped {
  const end = start + duration;
  const [atStart, atEnd] = [start, end].map((edge) => nearestTarget(edge, targets, pixelsPerSecond));
  const cost = (edge: Seconds, target: Seconds | undefined) =>
    target === undefined ? Infinity : Math.abs(target - edge);
  const drawnByStart = cost(start, atStart) <= cost(end, atEnd);
  const snapTime = drawnByStart ? atStart : atEnd;
  if (snapTime === undefined) return { start, snapTime: null };
  const drawn = toMillisecond(drawnByStart ? snapTime : snapTime - duration);
  return drawn < 0 ? { start: 0, snapTime: null } : { start: drawn, snapTime };
}
