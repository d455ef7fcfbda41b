/** A point of one picture, and how far it has moved in the next. Pixels. */
export interface MotionVector {
  x: number;
  y: number;
  dx: number;
  dy: number;
}

const BLOCK = 16;
const REACH = 10;
/** Mean difference of a pixel at the second best place; below it a block is sky or wall, and fits anywhere. */
const LEAST_CONTRAST = 1;

/** Looks for each block of `before` near its place in `after`. */
export function motionVectors(before: Uint8Array, after: Uint8Array, w: number, h: number): MotionVector[] {
  const difference = (left: number, top: number, dx: number, dy: number, enough = Infinity) => {
    let sum = 0;
    for (let row = 0; row < BLOCK && sum < enough; row += 1) {
      const from = (top + row) * w + left;
      const to = from + dy * w + dx;
      for (let column = 0; column < BLOCK; column += 1) sum += Math.abs(before[from + column]! - after[to + column]!);
    }
    return sum;
  };

  const vectors: MotionVector[] = [];
  const margin = REACH + 1;
  for (let top = margin; top + BLOCK + margin <= h; top += BLOCK) {
    for (let left = margin; left + BLOCK + margin <= w; left += BLOCK) {
      let best = { dx: 0, dy: 0, sum: difference(left, top, 0, 0) };
      for (let dy = -REACH; dy <= REACH; dy += 1) {
        for (let dx = -REACH; dx <= REACH; dx += 1) {
          const sum = difference(left, top, dx, dy, best.sum);
          if (sum < best.sum) best = { dx, dy, sum };
        }
      }
      const beside = (x: number, y: number) => difference(left, top, best.dx + x, best.dy + y) - best.sum;
      const [west, east, north, south] = [beside(-1, 0), beside(1, 0), beside(0, -1), beside(0, 1)];
      if (Math.min(west + east, north + south) < LEAST_CONTRAST * BLOCK * BLOCK) continue;
      const [dx, dy] = [best.dx + between(west, east), best.dy + between(north, south)];
      vectors.push({ x: left + BLOCK / 2, y: top + BLOCK / 2, dx, dy });
    }
  }
  return vectors;
}

/** The part of a pixel by which the true place lies beside the best one: differences rise evenly on both sides of it. */
const between = (lower: number, higher: number) => (lower - higher) / (2 * Math.max(lower, higher));
