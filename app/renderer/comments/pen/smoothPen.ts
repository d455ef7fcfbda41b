import type { Point } from '@vantora/studio-contracts/units.ts';

interface PenSample extends Point {
  /** Milliseconds. */
  time: number;
  /** 0 to 1, from a pen that feels it. */
  pressure?: number | undefined;
}

const between = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/**
 * A line as ink would draw it, in screen pixels: it trails a slow hand, stays close to a fast one, and is thinner the faster
 * it goes or the lighter the pen.
 */
export function startPen({ x, y, time }: PenSample) {
  let last = { x, y, time };
  let head: Point = { x, y };
  let width = 1;
  return {
    /** The next point of the line and its width; null while the hand rests. */
    follow({ pressure = 0, ...to }: PenSample): (Point & { width: number }) | null {
      const distance = Math.hypot(to.x - last.x, to.y - last.y);
      if (distance === 0) return null;
      const speed = (distance / Math.max(1, to.time - last.time)) * 1000;
      const share = between(0.32 + speed / 2400, 0.32, 0.8);
      head = { x: head.x + (to.x - head.x) * share, y: head.y + (to.y - head.y) * share };
      const wanted = pressure > 0 ? 0.55 + pressure * 1.1 : between(1.32 - speed / 1500, 0.72, 1.32);
      width += (wanted - width) * 0.35;
      last = to;
      return { ...head, width };
    },
  };
}
