import type { Point } from '@vantora/studio-contracts/units.ts';

/** The way of the agents' pointer. Shares of the way's length. */
const arc = { handle: 0.3, size: 0.16, flow: 0.15 };
const overshoot = { share: 0.018, mostPixels: 8, peak: 0.82 };
const points = 256;

const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/** A hand needs longer for what is far away or small. Pixels in, milliseconds out. */
export const glideMs = (distance: number, width: number): number =>
  within(150 + 120 * Math.log2(distance / Math.max(width, 4) + 1), 300, 1_000) * 1.1;

interface Arc {
  points: Point[];
  /** How long the way is up to each point. */
  lengths: number[];
}

export function arcBetween(from: Point, to: Point): Arc {
  const way = { x: to.x - from.x, y: to.y - from.y };
  const length = Math.max(1, Math.hypot(way.x, way.y));
  const flow = (arc.flow + 1) / 2;
  const aside = (share: number) => ({ x: -way.y * arc.size * share, y: way.x * arc.size * share });
  const [first, second] = [aside(1 - 0.5 * flow), aside(0.5 + 0.5 * flow)];
  const one = { x: from.x + way.x * arc.handle + first.x, y: from.y + way.y * arc.handle + first.y };
  const two = { x: to.x - way.x * arc.handle + second.x, y: to.y - way.y * arc.handle + second.y };
  const on = (axis: 'x' | 'y', t: number) =>
    (1 - t) ** 3 * from[axis] + 3 * (1 - t) ** 2 * t * one[axis] + 3 * (1 - t) * t ** 2 * two[axis] + t ** 3 * to[axis];
  const line = Array.from({ length: points + 1 }, (_, at) => ({ x: on('x', at / points), y: on('y', at / points) }));
  const lengths = [0];
  for (const [at, point] of line.entries()) {
    const before = line[at - 1];
    if (before) lengths.push(lengths[at - 1]! + Math.hypot(point.x - before.x, point.y - before.y));
  }
  return { points: line, lengths: length > 1 ? lengths : lengths.map(() => 0) };
}

/** Past the end it goes straight on. */
export function along({ lengths, points: line }: Arc, share: number): Point {
  const wanted = share * lengths.at(-1)!;
  const after = lengths.findIndex((length) => length >= wanted);
  const at = after < 0 ? line.length - 1 : Math.max(1, after);
  const [from, to] = [line[at - 1]!, line[at]!];
  const part = (wanted - lengths[at - 1]!) / (lengths[at]! - lengths[at - 1]! || 1);
  return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part };
}

/** Slow, quick, slow; a little past the target, and back. `time` is the share of the move that is over. */
export function glideShare(time: number, distance: number): number {
  const [rise, fall] = [10 * overshoot.peak, 10 * (1 - overshoot.peak)];
  const bump = (at: number) => at ** rise * (1 - at) ** fall;
  const past = Math.min(overshoot.share, overshoot.mostPixels / distance) * (bump(time) / bump(overshoot.peak));
  return time ** 3 * (10 - 15 * time + 6 * time ** 2) + past;
}
