import { type PieceCut, type Stretch } from './planFrames.ts';

/** A third of a second: long enough to hide a seam, too short to be seen as a blend. */
export const seamFrames = 8;

export interface PickedTake {
  file: string;
  /** By how many frames the take is behind the source. */
  offset: number;
}

/** As much of a take as is seen. Those of one shot overlap by a seam. */
export interface Segment extends PickedTake {
  name: string;
  shot: number;
  from: number;
  to: number;
  /** Where its piece begins. */
  start: number;
}

/** Small grey pictures of a take, from its first frame on. */
export type Signature = readonly Uint8Array[];

export interface SignedPiece extends PieceCut, PickedTake {
  signature: Signature;
}

export function difference(one: Uint8Array, other: Uint8Array): number {
  let sum = 0;
  for (let at = 0; at < one.length; at++) sum += Math.abs(one[at]! - other[at]!);
  return one.length ? sum / one.length : 0;
}

/** The frame in the middle of the stretch where two takes look most alike. */
function bestSeam(a: SignedPiece, b: SignedPiece): number {
  const end = Math.min(a.start + a.use, a.end);
  const wide = { start: b.start + seamFrames, end: end - seamFrames };
  const window = wide.start < wide.end ? wide : { start: b.start + 2, end: end - 2 };
  const frameOf = ({ offset, signature, start }: SignedPiece, frame: number) =>
    signature[Math.min(signature.length - 1, Math.max(0, frame - start + offset))];
  const differences: number[] = [];
  for (let frame = window.start; frame < window.end; frame++) {
    const [one, other] = [frameOf(a, frame), frameOf(b, frame)];
    if (one && other) differences.push(difference(one, other));
  }
  if (!differences.length) return Math.round((window.start + window.end) / 2);
  const run = Math.min(seamFrames, differences.length);
  let best = { at: 0, sum: Infinity };
  for (let at = 0; at + run <= differences.length; at++) {
    const sum = differences.slice(at, at + run).reduce((all, one) => all + one, 0);
    if (sum < best.sum) best = { at, sum };
  }
  return window.start + best.at + Math.floor(run / 2);
}

/** Which part of each take is seen, shot by shot. */
export function planSeams(pieces: readonly SignedPiece[], shots: readonly Stretch[]): Segment[] {
  return shots.flatMap((span, shot) => {
    const own = pieces.filter((piece) => piece.shot === shot);
    const seams = own.slice(1).map((piece, at) => bestSeam(own[at]!, piece));
    const half = seamFrames / 2;
    return own.map(({ file, name, offset, start }, at) => ({
      ...{ name, shot, file, offset, start },
      from: at ? seams[at - 1]! - half : span.start,
      to: at < seams.length ? seams[at]! + half : span.end,
    }));
  });
}
