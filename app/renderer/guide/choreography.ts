import type { StageAct } from '@vantora/studio-contracts/stage/stageElement.ts';
import type { Bounds, Point } from '@vantora/studio-contracts/units.ts';
import { backOut, between, blended, easeInOut, easeOut, linear, within, type Easing } from './easings.ts';

/** What the guide does at one changed thing. Points are pixels of the window. */
export interface Act {
  kind: StageAct['kind'];
  touch: Point;
  /** Where the thing has gone; for all that stay it is `touch`. */
  end: Point;
  /** Characters that are typed. */
  chars: number;
}

interface PlannedAct {
  /** Its place in the list that was given. */
  input: number;
  tTravel: number;
  tTouch: number;
  tEnd: number;
  plays: number;
  /** Until when its frame stays shown. */
  frameEnd: number;
  heading: Point;
  end: Point;
  /** When its frame is seen once more, as the hand comes to rest: all that has changed, at one look. */
  ripple: number;
}

interface Segment {
  t0: number;
  t1: number;
  from: Point;
  to: Point;
  ease: Easing;
}

/** All times are milliseconds from the beginning. */
export interface Choreography {
  acts: PlannedAct[];
  segments: Segment[];
  /** When the hand presses. */
  presses: { t0: number; t1: number }[];
  start: Point;
  rest: Point;
  total: number;
}

/** Milliseconds, but for `typeCps`: characters a second at the first act. Later ones go faster. */
const pace = {
  playsAtLeastMs: 260,
  typeCps: 34,
  firstMs: 460,
  floorMs: 120,
  typeMaxMs: 1_100,
  settleMs: 420,
  frameLingersMs: 380,
};
/** Each act takes this share of the time of the one before. */
const QUICKER = 0.78;

export function actDuration({ kind, chars }: Pick<Act, 'kind' | 'chars'>, paceMs: number, baseMs: number): number {
  const { firstMs, playsAtLeastMs, typeCps, typeMaxMs } = pace;
  switch (kind) {
    case 'moved':
      return Math.max(1.8 * baseMs, 0.55 * playsAtLeastMs);
    case 'removed':
      return Math.max(1.25 * playsAtLeastMs, 1.1 * paceMs);
    case 'retexted':
      return within((chars * 1_000) / ((typeCps * firstMs) / paceMs), playsAtLeastMs, typeMaxMs);
    case 'recoloured':
      return Math.max(playsAtLeastMs, paceMs);
    case 'added':
    case 'resized':
      return Math.max(playsAtLeastMs, 0.9 * paceMs);
  }
}

interface PlanOptions {
  /** Pixels of the window for one of a film that is 1080 high. */
  unit: number;
  /** The hand comes to rest in here. */
  bounds: Bounds;
}

/** Who is visited when, and how the hand gets there: nearest first, each quicker than the one before. */
export function planChoreography(acts: readonly Act[], start: Point, { unit, bounds }: PlanOptions): Choreography {
  const segments: Segment[] = [];
  const presses: Choreography['presses'] = [];
  const planned: Omit<PlannedAct, 'ripple'>[] = [];
  let time = 0;
  let at = start;
  const go = (to: Point, lasts: number, ease: Easing) => {
    segments.push({ t0: time, t1: time + lasts, from: at, to, ease });
    at = to;
    time += lasts;
  };

  for (const [order, input] of visitingOrder(acts, start).entries()) {
    const act = acts[input]!;
    const paceMs = Math.max(pace.floorMs, pace.firstMs * QUICKER ** order);
    const haste = within((pace.firstMs - paceMs) / (pace.firstMs - pace.floorMs));
    const base = Math.max(0.5 * paceMs, 12);
    const tTravel = time;
    const heading = headingOf(at, act.touch);
    go(act.touch, Math.max(0.5 * paceMs, 14), blended(easeInOut, linear, order === 0 ? 0 : 0.85 * haste));
    const tTouch = time;
    const plays = actDuration(act, paceMs, base);
    presses.push({ t0: tTouch, t1: tTouch + Math.max(90, base) });
    if (act.kind === 'moved') go(act.end, plays, blended(easeInOut, easeOut, 0.5 * haste));
    else if (act.kind === 'removed') {
      go({ x: at.x + heading.x * 16 * unit, y: at.y + heading.y * 16 * unit }, 0.45 * base, easeOut);
      go(act.touch, 0.55 * base, easeOut);
    } else time += base;
    const frameEnd = (act.kind === 'removed' ? tTouch + 0.3 * plays : time) + pace.frameLingersMs;
    planned.push({ input, tTravel, tTouch, tEnd: time, plays, frameEnd, heading, end: at });
  }

  const { x, y } = planned.at(-1)?.heading ?? { x: 1, y: 1 };
  const rest = {
    x: within(at.x + (26 + 18 * x) * unit, bounds.left + 40 * unit, bounds.left + bounds.width - 110 * unit),
    y: within(at.y + (30 + 18 * y) * unit, bounds.top + 40 * unit, bounds.top + bounds.height - 50 * unit),
  };
  const { settleMs } = pace;
  presses.push({ t0: time + 0.4 * settleMs, t1: time + 0.4 * settleMs + 220 });
  const tEnd = time;
  const distances = planned.map(({ end }) => Math.hypot(end.x - rest.x, end.y - rest.y));
  const farthest = Math.max(1, ...distances);
  const rippled = planned.map((act, place) => ({
    ...act,
    ripple: tEnd + (0.35 + 0.45 * (distances[place]! / farthest)) * settleMs,
  }));
  go(rest, 0.55 * settleMs, backOut(1.4));
  // What is still typed or fading when the hand leaves comes to its end.
  const played = Math.max(0, ...planned.map(({ plays, tTouch }) => tTouch + plays));
  return { acts: rippled, segments, presses, start, rest, total: Math.max(tEnd + 1.25 * settleMs, played) };
}

/** Where the hand is at a time; between two ways it waits. */
export function pathAt({ segments, start }: Choreography, time: number): Point {
  const segment = segments.findLast(({ t0 }) => time > t0);
  if (!segment) return segments[0]?.from ?? start;
  const { ease, from, t0, t1, to } = segment;
  const progress = ease(within((time - t0) / Math.max(1, t1 - t0)));
  return { x: between(from.x, to.x, progress), y: between(from.y, to.y, progress) };
}

function visitingOrder(acts: readonly Act[], start: Point): number[] {
  const left = new Set(acts.keys());
  const order: number[] = [];
  let at = start;
  while (left.size > 0) {
    const distance = (place: number) => Math.hypot(acts[place]!.touch.x - at.x, acts[place]!.touch.y - at.y);
    const next = [...left].reduce((one, other) => (distance(other) < distance(one) ? other : one));
    left.delete(next);
    order.push(next);
    at = acts[next]!.end;
  }
  return order;
}

function headingOf(from: Point, to: Point): Point {
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
}
