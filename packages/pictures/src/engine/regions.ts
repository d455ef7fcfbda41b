import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { blurPlane, type Plane, planeOf, type Rgb } from './raster.ts';

type Place = [x: number, y: number];

const inside = 0.5;

const placeIn = ({ width, height }: { width: number; height: number }, [x, y]: Place): number =>
  Math.min(height - 1, Math.max(0, Math.floor(y))) * width + Math.min(width - 1, Math.max(0, Math.floor(x)));

/** Goes from pixel to pixel, without corners, as far as `enters` lets it. */
function spread(size: { width: number; height: number }, starts: number[], enters: (at: number) => boolean) {
  const { height, width } = size;
  const seen = new Uint8Array(width * height);
  const open = starts.filter((at) => enters(at));
  for (const at of open) seen[at] = 1;
  const visit = (at: number) => {
    if (seen[at] || !enters(at)) return;
    seen[at] = 1;
    open.push(at);
  };
  while (open.length > 0) {
    const at = open.pop()!;
    const x = at % width;
    if (x > 0) visit(at - 1);
    if (x < width - 1) visit(at + 1);
    if (at >= width) visit(at - width);
    if (at + width < seen.length) visit(at + width);
  }
  return seen;
}

/** A finger misses a thin thing by a little. */
const missedBy = 6;

/** The nearest pixel of the mask, when it is near. */
function nearOn(mask: Plane, place: Place): number | undefined {
  const [x, y] = place.map(Math.floor) as Place;
  let best: number | undefined;
  let nearest = Infinity;
  for (let down = -missedBy; down <= missedBy; down++)
    for (let right = -missedBy; right <= missedBy; right++) {
      const [column, row] = [x + right, y + down];
      if (column < 0 || row < 0 || column >= mask.width || row >= mask.height) continue;
      const distance = down * down + right * right;
      if (distance >= nearest || mask.data[row * mask.width + column]! <= inside) continue;
      [nearest, best] = [distance, row * mask.width + column];
    }
  return best;
}

/** What of the mask hangs together with one of the places; nothing where none is on it. */
export function partsUnder(mask: Plane, places: readonly Place[]): Plane | undefined {
  const starts = places.flatMap((place) => nearOn(mask, place) ?? []);
  if (starts.length === 0) return undefined;
  const seen = spread(mask, starts, (at) => mask.data[at]! > inside);
  return softEdged(mask, seen);
}

/** The soft edge around what was reached stays with it. */
function softEdged(mask: Plane, seen: Uint8Array): Plane {
  const { width } = mask;
  const result = planeOf(mask);
  const reached = (at: number) => seen[at] === 1;
  let front = new Set<number>();
  for (let at = 0; at < seen.length; at++) {
    if (!reached(at)) continue;
    result.data[at] = mask.data[at]!;
    for (const next of [at - 1, at + 1, at - width, at + width]) if (seen[next] === 0) front.add(next);
  }
  for (let ring = 0; ring < missedBy; ring++) {
    const further = new Set<number>();
    for (const at of front) {
      if (seen[at] || mask.data[at]! > inside || mask.data[at]! < 0.02) continue;
      seen[at] = 2;
      result.data[at] = mask.data[at]!;
      for (const next of [at - 1, at + 1, at - width, at + width]) if (seen[next] === 0) further.add(next);
    }
    front = further;
  }
  return result;
}

const unlike = (data: Uint8Array, a: number, b: number) =>
  Math.abs(data[a * 3]! - data[b * 3]!) +
  Math.abs(data[a * 3 + 1]! - data[b * 3 + 1]!) +
  Math.abs(data[a * 3 + 2]! - data[b * 3 + 2]!);

/** What has the colour of a place and hangs together with it. `tolerance`: of the three colours together, in bytes. */
export function alikeAround(picture: Rgb, place: Place, tolerance: number): Plane {
  const { data, height, width } = picture;
  const start = placeIn(picture, place);
  const mean = [0, 0, 0];
  let count = 0;
  const [column, row] = [start % width, Math.floor(start / width)];
  for (let y = Math.max(0, row - 2); y <= Math.min(height - 1, row + 2); y++)
    for (let x = Math.max(0, column - 2); x <= Math.min(width - 1, column + 2); x++, count++)
      for (const channel of [0, 1, 2]) mean[channel]! += data[(y * width + x) * 3 + channel]!;
  const [red, green, blue] = mean.map((sum) => sum / count) as [number, number, number];
  const seen = spread(picture, [start], (at) => {
    const away =
      Math.abs(data[at * 3]! - red) + Math.abs(data[at * 3 + 1]! - green) + Math.abs(data[at * 3 + 2]! - blue);
    return away < tolerance || at === start;
  });
  const result = planeOf(picture);
  result.data.set(seen);
  // Specks belong to what is around them.
  const around = blurPlane(result, 3);
  for (let at = 0; at < seen.length; at++) if (around.data[at]! > inside) result.data[at] = 1;
  return result;
}

/**
 * Divides a mask between places that stay and places that go: every pixel follows the place that it is joined to by the
 * smaller change of colours. Answers what stays.
 */
export function divide(picture: Rgb, mask: Plane, stay: readonly Place[], go: readonly Place[]): Plane {
  const { data, height, width } = picture;
  const cost = new Float32Array(width * height).fill(Infinity);
  const owner = new Uint8Array(width * height);
  // Pixels wait in rows by what they cost so far.
  const waiting: number[][] = [];
  const reach = (at: number, whose: number, total: number) => {
    if (total >= cost[at]! || mask.data[at]! <= 0.02) return;
    cost[at] = total;
    owner[at] = whose;
    (waiting[Math.round(total)] ??= []).push(at);
  };
  for (const place of stay) reach(placeIn(picture, place), 1, 0);
  for (const place of go) reach(placeIn(picture, place), 2, 0);
  for (let total = 0; total < waiting.length; total++) {
    const row = waiting[total];
    for (let next = 0; row && next < row.length; next++) {
      const at = row[next]!;
      if (Math.round(cost[at]!) !== total) continue;
      const x = at % width;
      const step = (to: number) => reach(to, owner[at]!, total + 1 + unlike(data, at, to));
      if (x > 0) step(at - 1);
      if (x < width - 1) step(at + 1);
      if (at >= width) step(at - width);
      if (at + width < width * height) step(at + width);
    }
    waiting[total] = [];
  }
  const result = planeOf(mask);
  for (let at = 0; at < owner.length; at++) result.data[at] = owner[at] === 2 ? 0 : mask.data[at]!;
  return result;
}

export function combined(a: Plane, b: Plane, how: (a: number, b: number) => number): Plane {
  const result = planeOf(a);
  for (let at = 0; at < result.data.length; at++) result.data[at] = how(a.data[at]!, b.data[at]!);
  return result;
}

/** Where the mask is, in its pixels; nothing for an empty one. */
export function extentOf({ data, height, width }: Plane) {
  let [left, top, right, bottom] = [width, height, -1, -1];
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      if (data[y * width + x]! <= inside) continue;
      [left, right] = [Math.min(left, x), Math.max(right, x)];
      [top, bottom] = [Math.min(top, y), y];
    }
  return right < 0 ? undefined : { left, top, width: right - left + 1, height: bottom - top + 1 };
}

/** Whether a thing was cut through along a good piece of a part's side. Where the picture ends, nothing is cut. */
export function goesBeyond({ data, height, width }: Plane, part: Bounds): boolean {
  const [right, bottom] = [part.left + part.width, part.top + part.height];
  const isCut = (length: number, at: (along: number) => number) => {
    let cut = 0;
    for (let along = 0; along < length; along++) if (data[at(along)]! > inside) cut++;
    return cut > length / 4;
  };
  const inRow = (y: number) => isCut(part.width, (x) => y * width + part.left + x);
  const inColumn = (x: number) => isCut(part.height, (y) => (part.top + y) * width + x);
  return (
    (part.top > 0 && inRow(part.top)) ||
    (bottom < height && inRow(bottom - 1)) ||
    (part.left > 0 && inColumn(part.left)) ||
    (right < width && inColumn(right - 1))
  );
}
