import { isCurved, laneValueAt, type LanePoint } from '@vantora/core/lanes/automation.ts';
import type { TargetRange } from '@vantora/core/lanes/targetRange.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';

/** Seconds that two points keep apart. */
const APART = 0.01;
/** Pixels from which a point jumps onto a beat or another point. */
const SNAP = 6;
/** How far shapes bend, and to which share of its height a dip goes down. */
const BEND = 0.5;
const DIP = 0.35;

type Range = Pick<TargetRange, 'min' | 'max' | 'scale' | 'default'>;

export type EnvelopePoint = Pick<LanePoint, 't' | 'v'>;

/** Where a value stands between the foot of a lane, 0, and its top, 1. */
export function shareOf(value: number, { min, max, scale }: Omit<Range, 'default'>): number {
  const share = scale === 'log' ? Math.log(value / min) / Math.log(max / min) : (value - min) / (max - min);
  return Math.min(1, Math.max(0, share));
}

export function valueAt(share: number, { min, max, scale }: Omit<Range, 'default'>): number {
  const within = Math.min(1, Math.max(0, share));
  return scale === 'log' ? min * (max / min) ** within : min + (max - min) * within;
}

/** What is drawn of a lane: up to its set level, unless it goes above. */
export function seenRange<Of extends Range>(target: string, range: Of, points: readonly LanePoint[]): Of {
  if (target !== 'volume') return range;
  return { ...range, max: points.some(({ v }) => v > 1) ? range.max : 1 };
}

const heightOf = (value: number, range: Range) => (1 - shareOf(value, range)).toFixed(4);
const placeOf = (time: Seconds, duration: Seconds) => (time / duration).toFixed(5);

/** The line as a path 1 wide and 1 high, its top at 0. */
export function envelopePath(points: readonly LanePoint[], range: Range, duration: Seconds): string {
  const [first] = points;
  if (!first) return `M0 ${heightOf(range.default, range)}H1`;
  const ways = points.slice(1).map((_, at) => wayFrom(points, at, range, duration));
  return `M0 ${heightOf(first.v, range)}H${placeOf(first.t, duration)}${ways.join('')}H1`;
}

/** The part of that line which leaves a point. */
export function segmentPath(points: readonly LanePoint[], at: number, range: Range, duration: Seconds): string {
  const { t, v } = points[at]!;
  return `M${placeOf(t, duration)} ${heightOf(v, range)}${wayFrom(points, at, range, duration)}`;
}

function wayFrom(points: readonly LanePoint[], at: number, range: Range, duration: Seconds): string {
  const [point, next] = [points[at]!, points[at + 1]!];
  const steps = isCurved(point) || range.scale === 'log' ? 16 : 1;
  return Array.from({ length: steps }, (_, step) => {
    const time = point.t + ((next.t - point.t) * (step + 1)) / steps;
    const value = step + 1 === steps ? next.v : laneValueAt({ points: [...points] }, time, range.scale)!;
    return `L${placeOf(time, duration)} ${heightOf(value, range)}`;
  }).join('');
}

interface Drag {
  points: readonly LanePoint[];
  /** Those that move, by their place in `points`. */
  moving: readonly number[];
  /** The one under the hand, or where a line was taken hold of. */
  anchor: EnvelopePoint;
  to: EnvelopePoint;
  range: Range;
  duration: Seconds;
  /** Beats and other clips' edges, in the clip's own time. */
  snapTimes: readonly Seconds[];
  pixelsPerSecond: number;
  /** "free" ignores what it could jump onto. */
  hold?: 'time' | 'value' | 'free' | undefined;
}

/** Moves points together, as far as the clip, the lane and the points that stand allow. */
export function dragPoints(drag: Drag): LanePoint[] {
  const { points, moving, anchor, to, range, duration, snapTimes, pixelsPerSecond, hold } = drag;
  const moves = new Set(moving);
  const standing = points.filter((_, at) => !moves.has(at));
  const chosen = moving.map((at) => points[at]!);
  let by = hold === 'time' ? 0 : to.t - anchor.t;
  if (hold === undefined) {
    const near = [...snapTimes, ...standing.map(({ t }) => t)]
      .map((time) => time - anchor.t - by)
      .filter((distance) => Math.abs(distance) * pixelsPerSecond <= SNAP)
      .sort((one, other) => Math.abs(one) - Math.abs(other))[0];
    by += near ?? 0;
  }
  let [least, most] = [-Infinity, Infinity];
  for (const { t } of chosen) {
    least = Math.max(least, -t, ...standing.filter((point) => point.t < t).map((point) => point.t + APART - t));
    most = Math.min(most, duration - t, ...standing.filter((point) => point.t > t).map((point) => point.t - APART - t));
  }
  by = least > most ? 0 : Math.min(most, Math.max(least, by));

  const shares = chosen.map(({ v }) => shareOf(v, range));
  const wanted = hold === 'value' ? 0 : shareOf(to.v, range) - shareOf(anchor.v, range);
  const up = Math.min(1 - Math.max(...shares), Math.max(-Math.min(...shares), wanted));
  return points.map((point, at) =>
    moves.has(at)
      ? { ...point, t: rounded(point.t + by), v: rounded(valueAt(shareOf(point.v, range) + up, range)) }
      : point,
  );
}

const rounded = (value: number) => Math.round(value * 1000) / 1000;

export function addPoint(points: readonly LanePoint[], { t, v }: EnvelopePoint): LanePoint[] {
  const apart = points.filter((point) => Math.abs(point.t - t) >= APART);
  return [...apart, { t: rounded(t), v: rounded(v) }].toSorted((one, other) => one.t - other.t);
}

/** The stretch between two points bends with the hand: up leaves late, down early. */
export function bendSegment(points: readonly LanePoint[], at: number, by: number): LanePoint[] {
  return points.map((point, place) => {
    if (place !== at) return point;
    const { curve = 0, viaX: _, ...rest } = point;
    const bent = rounded(Math.min(1, Math.max(-1, curve + by)));
    return bent === 0 ? rest : { ...rest, curve: bent };
  });
}

export type EnvelopeShape = 'ramp-up' | 'ramp-down' | 'swell' | 'dip';

/** Puts a shape in place of what a stretch of the lane did. */
export function drawShape(
  points: readonly LanePoint[],
  shape: EnvelopeShape,
  { from, to }: { from: Seconds; to: Seconds },
  range: Range,
): LanePoint[] {
  const at = (time: Seconds) => laneValueAt({ points: [...points] }, time, range.scale) ?? range.default;
  const middle = (from + to) / 2;
  const [first, last] = [at(from), at(to)];
  const low = valueAt(shareOf(first, range) * DIP, range);
  const shapes: Record<EnvelopeShape, LanePoint[]> = {
    'ramp-up': [
      { t: from, v: range.min },
      { t: to, v: last },
    ],
    'ramp-down': [
      { t: from, v: first },
      { t: to, v: range.min },
    ],
    swell: [
      { t: from, v: first, curve: BEND },
      { t: middle, v: range.max, curve: -BEND },
      { t: to, v: last },
    ],
    dip: [
      { t: from, v: first, curve: -BEND },
      { t: middle, v: low, curve: BEND },
      { t: to, v: last },
    ],
  };
  return replaceSpan(points, shapes[shape], { from, to });
}

/** Leaves out what lies on the way between its neighbours anyway, within a share of the lane's height. */
export function simplify(points: readonly LanePoint[], range: Range, tolerance = 0.02): LanePoint[] {
  const kept = new Set([0, points.length - 1]);
  const look = (from: number, to: number) => {
    const [first, last] = [points[from]!, points[to]!];
    const distanceOf = ({ t, v }: LanePoint) => {
      const part = last.t > first.t ? (t - first.t) / (last.t - first.t) : 0;
      const [start, end] = [shareOf(first.v, range), shareOf(last.v, range)];
      return Math.abs(shareOf(v, range) - (start + (end - start) * part));
    };
    let farthest = from;
    for (let at = from + 1; at < to; at += 1)
      if (farthest === from || distanceOf(points[at]!) > distanceOf(points[farthest]!)) farthest = at;
    if (farthest === from || distanceOf(points[farthest]!) <= tolerance) return;
    kept.add(farthest);
    look(from, farthest);
    look(farthest, to);
  };
  if (points.length > 2) look(0, points.length - 1);
  return points.filter((_, at) => points.length <= 2 || kept.has(at));
}

/** The points of a stretch, counted from its beginning. */
export function copySpan(points: readonly LanePoint[], { from, to }: { from: Seconds; to: Seconds }): LanePoint[] {
  return points.filter(({ t }) => t >= from && t <= to).map((point) => ({ ...point, t: rounded(point.t - from) }));
}

export function replaceSpan(
  points: readonly LanePoint[],
  span: readonly LanePoint[],
  { from, to }: { from: Seconds; to: Seconds },
): LanePoint[] {
  const around = points.filter(({ t }) => t < from - APART || t > to + APART);
  return [...around, ...span.map((point) => ({ ...point, t: rounded(point.t), v: rounded(point.v) }))].toSorted(
    (one, other) => one.t - other.t,
  );
}

/** Where on the way between two points the pointer is; the line must pass within `reach` of it. */
export function segmentAt(
  points: readonly LanePoint[],
  { t, v }: EnvelopePoint,
  range: Range,
  reach: number,
): number | null {
  const at = points.findLastIndex((point) => point.t <= t);
  if (at === -1 || at === points.length - 1) return null;
  const line = laneValueAt({ points: [...points] }, t, range.scale)!;
  return Math.abs(shareOf(line, range) - shareOf(v, range)) <= reach ? at : null;
}

/** A pointer's place in a lane's box as time and value. */
export function pointAt({ x, y }: Point, range: Range, duration: Seconds): EnvelopePoint {
  return { t: Math.min(duration, Math.max(0, x * duration)), v: valueAt(1 - y, range) };
}
