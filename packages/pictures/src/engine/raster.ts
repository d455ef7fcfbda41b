import type { Size } from '@vantora/studio-contracts/units.ts';

/** Red, green and blue, a byte each. */
export interface Rgb extends Size {
  data: Uint8Array;
}

/** A number for each pixel, mostly from 0 to 1. */
export interface Plane extends Size {
  data: Float32Array;
}

export const planeOf = ({ width, height }: Size): Plane => ({
  width,
  height,
  data: new Float32Array(width * height),
});

/** A stretch of a row or column between pixel centres. */
interface Step {
  from: number;
  to: number;
  share: number;
}

/** For each pixel of a line, between which pixels of another one it lies. */
export function stepsBetween(length: number, source: number): Step[] {
  return Array.from({ length }, (_, at) => {
    const place = Math.min(source - 1, Math.max(0, ((at + 0.5) * source) / length - 0.5));
    const from = Math.floor(place);
    return { from, to: Math.min(source - 1, from + 1), share: place - from };
  });
}

/** Stretched to another size; the aspect is not kept. */
export function resizePlane(plane: Plane, { width, height }: Size): Plane {
  if (plane.width === width && plane.height === height) return plane;
  const columns = stepsBetween(width, plane.width);
  const rows = stepsBetween(height, plane.height);
  const result = planeOf({ width, height });
  for (let y = 0; y < height; y++) {
    const { from, share, to } = rows[y]!;
    const [above, below] = [from * plane.width, to * plane.width];
    for (let x = 0; x < width; x++) {
      const column = columns[x]!;
      const top = mixed(plane.data, above, column);
      result.data[y * width + x] = top + (mixed(plane.data, below, column) - top) * share;
    }
  }
  return result;
}

const mixed = (data: Float32Array, row: number, { from, share, to }: Step) =>
  data[row + from]! + (data[row + to]! - data[row + from]!) * share;

/** The mean of the square around each pixel; what lies outside counts for nothing. */
export function blurPlane({ data, height, width }: Plane, radius: number): Plane {
  const across = new Float32Array(data.length);
  for (let y = 0; y < height; y++) {
    const row = y * width;
    let sum = 0;
    for (let x = 0; x < Math.min(radius, width); x++) sum += data[row + x]!;
    for (let x = 0; x < width; x++) {
      if (x + radius < width) sum += data[row + x + radius]!;
      if (x - radius - 1 >= 0) sum -= data[row + x - radius - 1]!;
      across[row + x] = sum / (Math.min(width - 1, x + radius) - Math.max(0, x - radius) + 1);
    }
  }
  const result = planeOf({ width, height });
  const sums = new Float64Array(width);
  for (let y = 0; y < Math.min(radius, height); y++) for (let x = 0; x < width; x++) sums[x]! += across[y * width + x]!;
  for (let y = 0; y < height; y++) {
    const [entering, leaving] = [(y + radius) * width, (y - radius - 1) * width];
    const count = Math.min(height - 1, y + radius) - Math.max(0, y - radius) + 1;
    for (let x = 0; x < width; x++) {
      if (y + radius < height) sums[x]! += across[entering + x]!;
      if (leaving >= 0) sums[x]! -= across[leaving + x]!;
      result.data[y * width + x] = sums[x]! / count;
    }
  }
  return result;
}
