import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Pixels } from '../page/messages.ts';

/** A side of the squares that are compared. Their means hardly feel how edges are smoothed, but a lost letter. */
const SQUARE = 32;

/** Pictures that were taken of the page, one behind the other, in the form in which pages hand over their own. */
export async function unpack(jpegs: Uint8Array[], pixels: Pixels, signal: AbortSignal): Promise<Uint8Array> {
  const input = pipeInput('-f', 'image2pipe', '-c:v', 'mjpeg', '-probesize', '32', '-threads', '1');
  const conversion =
    pixels === 'yuv420p' ? ['-vf', 'scale=in_color_matrix=bt601:out_color_matrix=bt709:out_range=tv'] : [];
  const output = ['-filter_threads', '1', '-threads', '1', '-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1'];
  return (await runFfmpeg([...input, ...conversion, ...output], { input: Buffer.concat(jpegs), signal })).output;
}

/** How far the two are apart in the square where they differ most, of 255. `stride` is the bytes of a row. */
export function largestDifference(one: Uint8Array, other: Uint8Array, stride: number): number {
  const rows = one.length / stride;
  let largest = 0;
  for (let top = 0; top < rows; top += SQUARE) {
    for (let left = 0; left < stride; left += SQUARE) {
      const [across, down] = [Math.min(SQUARE, stride - left), Math.min(SQUARE, rows - top)];
      const sum = differenceIn(one, other, top * stride + left, across, down, stride);
      largest = Math.max(largest, Math.abs(sum) / (across * down));
    }
  }
  return largest;
}

/** Small and often called, so that it is compiled early: the encoder gets no pictures meanwhile. */
function differenceIn(one: Uint8Array, other: Uint8Array, start: number, across: number, down: number, stride: number) {
  let sum = 0;
  for (let row = start; row < start + down * stride; row += stride)
    for (let at = row; at < row + across; at += 1) sum += one[at]! - other[at]!;
  return sum;
}
