/** One frame of a recording after another: what it is of, or the one thing that was chosen on a frame beside it. */
import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { cleanEdge } from './cleanEdge.ts';
import { blurPlane, type Plane, planeOf, resizePlane, type Rgb } from './raster.ts';
import { refineEdge } from './refineEdge.ts';
import { combined, divide, extentOf } from './regions.ts';
import type { FindSubject } from './subjectModel.ts';

/** In pixels of a frame as it is thought in: things move by less from one to the next. */
const longestStep = 12;
const seedEvery = 9;

export interface FollowRequest {
  frame: Rgb;
  /** The mask of the frame beside it, a byte for each pixel. */
  before?: Uint8Array;
}

const bytesOf = ({ data }: Plane) =>
  Uint8Array.from(data, (share) => Math.round(Math.min(1, Math.max(0, share)) * 255));
const planeFrom = (size: { width: number; height: number }, bytes: Uint8Array): Plane => ({
  ...planeOf(size),
  data: Float32Array.from(bytes, (value) => value / 255),
});

export async function follow(find: FindSubject, { before, frame }: FollowRequest): Promise<Uint8Array> {
  const whole = { left: 0, top: 0, width: frame.width, height: frame.height };
  if (!before) return bytesOf(resizePlane(await find(frame, whole), frame));
  const last = planeFrom(frame, before);
  const extent = extentOf(last);
  if (!extent) return new Uint8Array(before.length); // it has left the picture
  const part = partAround(extent, frame);
  const seen = resizePlane(await find(frame, part), part);
  const found = planeOf(frame);
  for (let y = 0; y < part.height; y++)
    found.data.set(seen.data.subarray(y * part.width, (y + 1) * part.width), (part.top + y) * frame.width + part.left);
  return bytesOf(withoutOthers(frame, found, last));
}

function partAround({ height, left, top, width }: Bounds, frame: Rgb): Bounds {
  const more = Math.round(Math.max(width, height) * 0.15) + longestStep;
  const from = { left: Math.max(0, left - more), top: Math.max(0, top - more) };
  return {
    ...from,
    width: Math.min(frame.width, left + width + more) - from.left,
    height: Math.min(frame.height, top + height + more) - from.top,
  };
}

/** What stands beside the thing is told from it by where the thing just was. */
function withoutOthers(frame: Rgb, found: Plane, last: Plane): Plane {
  const near = blurPlane(last, longestStep).data;
  const [stay, go]: [[number, number][], [number, number][]] = [[], []];
  for (let y = 0; y < frame.height; y += seedEvery)
    for (let x = 0; x < frame.width; x += seedEvery) {
      const at = y * frame.width + x;
      if (found.data[at]! < 0.5) continue;
      if (near[at]! > 0.9) stay.push([x, y]);
      else if (near[at]! < 0.001) go.push([x, y]);
    }
  const own = go.length > 0 && stay.length > 0 ? divide(frame, found, stay, go) : found;
  return combined(own, { ...last, data: near }, (share, was) => (was < 0.001 ? 0 : share));
}

export interface DrawRequest {
  /** As large as the film will have it. */
  frame: Rgb;
  small: Rgb;
  /** Of the small frame. */
  mask: Uint8Array;
}

/** Red, green, blue and how much is kept, a byte each. */
export async function drawFrame({ frame, mask, small }: DrawRequest): Promise<Uint8Array> {
  const alpha = refineEdge(frame, small, planeFrom(small, mask));
  const data = new Uint8Array(alpha.length * 4);
  for (let at = 0; at < alpha.length; at++) {
    data[at * 4] = frame.data[at * 3]!;
    data[at * 4 + 1] = frame.data[at * 3 + 1]!;
    data[at * 4 + 2] = frame.data[at * 3 + 2]!;
    data[at * 4 + 3] = alpha[at]!;
  }
  const { height, width } = frame;
  await cleanEdge({ data, width, height }, { width, height, alpha, area: 0 });
  return data;
}
