/** Clips whose speed changes while they play: which second of the file shows when. */
import { isCurved, laneValueAt, readLanes, type Lane, type LanePoint } from './automation.ts';
import { EFFECT_TYPES } from './effectTypes.data.ts';

/** A constant speed, or one that follows a lane. */
export type Rate = number | Pick<Lane, 'points'>;

/** How a clip's speed changes, as its lanes say; nothing where it does not. */
export const readSpeed = (automation: string | null | undefined): Lane | undefined =>
  automation ? readLanes(automation).find(({ target, points }) => target === 'rate' && points.length > 0) : undefined;

/** For whoever places words on a clip: seconds of its file that have passed after so many of the clip, and back. */
export const clipSpeed = (speed: Rate) =>
  typeof speed === 'number'
    ? undefined
    : {
        sourceAfter: (seconds: number) => sourceTimeAt(speed, seconds),
        secondsTo: (source: number) => timeAtSourceTime(speed, source),
      };

const SAMPLES_PER_CURVE = 16;
const STEPS_PER_SEGMENT = 32;
const SLOWEST_RATE = 0.01;

interface RateTable {
  /** Seconds since the clip's start, and the seconds of the file that have played by then. */
  ts: Float64Array;
  ss: Float64Array;
  firstRate: number;
  lastRate: number;
}

export function shiftRateLane(rate: Rate, seconds: number): Rate {
  return typeof rate === 'number' ? rate : shiftLane(rate, seconds, 'log');
}

/** The rest of a lane as seen from a start that is `seconds` later: for a clip that was trimmed or cut there. */
function shiftLane(lane: Pick<Lane, 'points'>, seconds: number, scale: 'linear' | 'log'): Pick<Lane, 'points'> {
  if (seconds === 0 || lane.points.length === 0) return lane;
  const value = (time: number) => laneValueAt(lane, time, scale)!;
  const next = lane.points.findIndex((point) => point.t > seconds);
  const first = { t: 0, v: value(seconds) };
  if (next === -1) return { points: [first] };

  const kept = lane.points.slice(next).map((point) => ({ ...point, t: point.t - seconds }));
  const before = lane.points[next - 1];
  const samples: LanePoint[] = [];
  if (before && isCurved(before)) {
    const step = (lane.points[next]!.t - seconds) / SAMPLES_PER_CURVE;
    for (let at = 1; at < SAMPLES_PER_CURVE; at += 1) samples.push({ t: at * step, v: value(seconds + at * step) });
  }
  return { points: [first, ...samples, ...kept] };
}

const tables = new WeakMap<object, RateTable>();

function rateIntegral(lane: Pick<Lane, 'points'>): RateTable {
  const known = tables.get(lane);
  if (known) return known;
  const rateAt = (time: number) => Math.max(SLOWEST_RATE, laneValueAt(lane, time, 'log') ?? 1);
  const [times, sources] = [[0], [0]];
  const add = (time: number) => {
    const last = times.at(-1)!;
    if (time <= last) return;
    sources.push(sources.at(-1)! + ((rateAt(last) + rateAt(time)) / 2) * (time - last));
    times.push(time);
  };
  add(Math.max(0, lane.points[0]?.t ?? 0));
  for (const [index, point] of lane.points.entries()) {
    const next = lane.points[index + 1];
    if (!next || next.t <= 0) continue;
    for (let step = 1; step <= STEPS_PER_SEGMENT; step += 1) {
      add(Math.max(point.t, 0) + ((next.t - Math.max(point.t, 0)) * step) / STEPS_PER_SEGMENT);
    }
  }
  const table: RateTable = {
    ts: Float64Array.from(times),
    ss: Float64Array.from(sources),
    firstRate: rateAt(0),
    lastRate: rateAt(times.at(-1)!),
  };
  tables.set(lane, table);
  return table;
}

/** Seconds of the file that have played after that many seconds of the clip. */
export function sourceTimeAt(rate: Rate, time: number): number {
  if (typeof rate === 'number') return time * rate;
  const { ts, ss, firstRate, lastRate } = rateIntegral(rate);
  return lookUp(ts, ss, time, firstRate, lastRate);
}

/** The second of the clip at which that second of the file shows. */
export function timeAtSourceTime(rate: Rate, sourceTime: number): number {
  if (typeof rate === 'number') return sourceTime / Math.max(SLOWEST_RATE, rate);
  const { ts, ss, firstRate, lastRate } = rateIntegral(rate);
  return lookUp(ss, ts, sourceTime, 1 / firstRate, 1 / lastRate);
}

/** Straight lines between the table's rows, and on from its ends. */
function lookUp(from: Float64Array, to: Float64Array, at: number, before: number, after: number): number {
  const last = from.length - 1;
  if (at <= 0) return at * before;
  if (at >= from[last]!) return to[last]! + (at - from[last]!) * after;
  let [low, high] = [0, last];
  while (high - low > 1) {
    const middle = (low + high) >> 1;
    if (from[middle]! <= at) low = middle;
    else high = middle;
  }
  const part = (at - from[low]!) / (from[high]! - from[low]!);
  return to[low]! + part * (to[high]! - to[low]!);
}

/** A parameter of one name has the same scale in every effect. */
const movesByFactors = new Set([
  'rate',
  ...Object.values(EFFECT_TYPES).flatMap(({ params }) =>
    params.flatMap((one) => (one.kind === 'number' && one.scale === 'log' ? [one.key] : [])),
  ),
]);

/** What is left of a lane when `played` seconds have gone by. */
export function laneAfter(lane: Lane, played: number): Lane {
  const scale = movesByFactors.has(lane.target.split(':').at(-1)!) ? 'log' : 'linear';
  return { target: lane.target, points: shiftLane(lane, played, scale).points };
}
