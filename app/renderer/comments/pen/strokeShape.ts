import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Point } from '@vantora/studio-contracts/units.ts';

export type StrokeShape =
  /** Around something. */
  | { kind: 'loop'; middle: Point }
  /** To and fro over something. */
  | { kind: 'scribble' }
  /** Off with it: pixels per second. */
  | { kind: 'flick'; vx: number; vy: number; speed: number }
  | { kind: 'line' };

/** A loop may stay open by this share of its size, and has to surround this share of its box. */
const GAP = 0.45;
const ROUND = 0.45;
/** Pixels: what is flatter surrounds nothing. */
const FLAT = 12;
/** How often a hand turns back in a scribble, and how far it goes altogether, in sizes of the whole. */
const RETURNS = 3;
const SCRIBBLED = 2.4;
/** Pixels per second. */
const FAST = 900;

export function boundsOf(points: Points): Box {
  const [xs, ys] = [points.map(([x]) => x), points.map(([, y]) => y)];
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

/** What a line that the hand has drawn in so many milliseconds means. */
export function strokeShape(points: Points, lasted: number): StrokeShape {
  const { height, width, x, y } = boundsOf(points);
  const size = Math.hypot(width, height);
  // The hand's own trembling says nothing.
  const steps = points.reduce<Points>(
    (kept, point) => (kept.length === 0 || distance(kept.at(-1)!, point) > size / 24 ? [...kept, point] : kept),
    [],
  );
  if (steps.length < 3) return flickOrLine(points, lasted);
  const length = steps.slice(1).reduce((sum, point, place) => sum + distance(steps[place]!, point), 0);
  const turns = steps.slice(2).map((point, place) => turnAt(steps[place]!, steps[place + 1]!, point));
  const returns = turns.filter((turn) => Math.abs(turn) > 2).length;
  if (returns >= RETURNS && length > size * SCRIBBLED) return { kind: 'scribble' };
  const [[fromX, fromY], [toX, toY]] = [steps[0]!, steps.at(-1)!];
  const gap = Math.hypot((toX - fromX) / width, (toY - fromY) / height);
  if (Math.min(width, height) > FLAT && gap < GAP && areaOf(steps) > width * height * ROUND)
    return { kind: 'loop', middle: { x: x + width / 2, y: y + height / 2 } };
  return length < size * 1.2 ? flickOrLine(points, lasted) : { kind: 'line' };
}

function flickOrLine(points: Points, lasted: number): StrokeShape {
  const [[fromX, fromY], [toX, toY]] = [points[0]!, points.at(-1)!];
  const [vx, vy] = [toX - fromX, toY - fromY].map((way) => (way / Math.max(1, lasted)) * 1000) as [number, number];
  const speed = Math.hypot(vx, vy);
  return speed > FAST ? { kind: 'flick', vx, vy, speed } : { kind: 'line' };
}

/** Square pixels, twice where the line went round twice. */
const areaOf = (loop: Points): number =>
  Math.abs(loop.reduce((sum, [x, y], place) => sum + loop.at(place - 1)![0] * y - x * loop.at(place - 1)![1], 0)) / 2;

const distance = ([x, y]: Points[number], [toX, toY]: Points[number]) => Math.hypot(toX - x, toY - y);

/** Radians, from one half turn back to the other. */
function turnAt(before: Points[number], at: Points[number], after: Points[number]): number {
  const turn = Math.atan2(after[1] - at[1], after[0] - at[0]) - Math.atan2(at[1] - before[1], at[0] - before[0]);
  return Math.atan2(Math.sin(turn), Math.cos(turn));
}

export function isInLoop({ x, y }: Point, loop: Points): boolean {
  let inside = false;
  loop.forEach(([toX, toY], place) => {
    const [fromX, fromY] = loop.at(place - 1)!;
    if (toY > y !== fromY > y && x < ((fromX - toX) * (y - toY)) / (fromY - toY) + toX) inside = !inside;
  });
  return inside;
}
