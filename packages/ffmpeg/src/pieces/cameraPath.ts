import type { GrayFrames } from './grayFrames.ts';
import { type MotionVector, motionVectors } from './motionVectors.ts';

/** How a whole picture moves: a shift in pixels, and a change of scale about its middle. */
interface Motion {
  tx: number;
  ty: number;
  z: number;
  /** The share of the vectors that move so. */
  agree: number;
}

/** For each frame, how far the picture has moved and grown since the first. */
export interface CameraPath {
  x: number[];
  y: number[];
  z: number[];
  /** Pairs of frames whose motion could not be read. */
  lost: number;
}

const LEAST_AGREEMENT = 0.25;

/**
 * The movement of the whole picture. It is taken from medians, so that things that move in the picture do not count.
 */
function fitMotion(vectors: readonly MotionVector[], width: number, height: number): Motion {
  const around = vectors.map(({ x, y, dx, dy }) => ({ x: x - width / 2, y: y - height / 2, dx, dy }));
  let tx = median(around.map(({ dx }) => dx));
  let ty = median(around.map(({ dy }) => dy));
  let [z, agree] = [0, 0];
  for (let round = 0; round < 3; round += 1) {
    const fitting = around.filter(({ x, y, dx, dy }) => Math.hypot(dx - tx - z * x, dy - ty - z * y) < 1.5);
    agree = around.length ? fitting.length / around.length : 0;
    if (fitting.length < 4) break;
    tx = median(fitting.map(({ x, dx }) => dx - z * x));
    ty = median(fitting.map(({ y, dy }) => dy - z * y));
    const outer = fitting.filter(({ x, y }) => Math.hypot(x, y) > Math.min(width, height) / 6);
    z = median(outer.map(({ x, y, dx, dy }) => ((dx - tx) * x + (dy - ty) * y) / (x * x + y * y)));
  }
  return { tx, ty, z, agree };
}

/** Follows the camera, `step` frames at a time where that can be read: slow moves show better over several. */
export function cameraPathOf({ frames, w, h }: GrayFrames, step = 1): CameraPath {
  const path = { x: frames.map(() => 0), y: frames.map(() => 0), z: frames.map(() => 1), lost: 0 };
  const fit = (from: number, to: number) => fitMotion(motionVectors(frames[from]!, frames[to]!, w, h), w, h);
  const carry = (from: number, to: number, { tx, ty, z }: Motion) => {
    for (let frame = from + 1; frame <= to; frame += 1) {
      const part = (frame - from) / (to - from);
      const growth = (1 + z) ** part;
      path.z[frame] = path.z[from]! * growth;
      path.x[frame] = growth * path.x[from]! + tx * part;
      path.y[frame] = growth * path.y[from]! + ty * part;
    }
  };

  /** From one frame to the next, as last seen: a camera that cannot be read is taken to go on so. */
  let pace: Motion = { tx: 0, ty: 0, z: 0, agree: 0 };
  for (let from = 0; from < frames.length - 1; from += step) {
    const to = Math.min(from + step, frames.length - 1);
    const whole = fit(from, to);
    if (whole.agree >= LEAST_AGREEMENT) {
      const count = to - from;
      pace = { ...whole, tx: whole.tx / count, ty: whole.ty / count, z: (1 + whole.z) ** (1 / count) - 1 };
      carry(from, to, whole);
      continue;
    }
    for (let frame = from; frame < to; frame += 1) {
      const single = to - from === 1 ? whole : fit(frame, frame + 1);
      if (single.agree >= LEAST_AGREEMENT) pace = single;
      else path.lost += 1;
      carry(frame, frame + 1, pace);
    }
  }
  return path;
}

function median(values: readonly number[]): number {
  const sorted = values.toSorted((one, other) => one - other);
  const middle = (sorted.length - 1) / 2;
  return sorted.length ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : 0;
}
