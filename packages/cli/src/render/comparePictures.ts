import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Pixels } from '../page/messages.ts';

/** A side of the squares that are compared. Their means hardly feel how edges are smoothed, but a lost letter. */
const SQUARE = 32;

/** A picture that was taken of the page, in the form in which pages hand over their own. */
export async function unpack(jpeg: Uint8Array, pixels: Pixels, signal: AbortSignal): Promise<Uint8Array> {
  const input = pipeInput('-f', 'image2pipe', '-c:v', 'mjpeg', '-probesize', '32');
  const conversion =
    pixels === 'yuv420p' ? ['-vf', 'scale=in_color_matrix=bt601:out_color_matrix=bt709:out_range=tv'] : [];
  const output = ['-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1'];
  return (await runFfmpeg([...input, ...conversion, ...output], { input: jpeg, signal })).output;
}

/** How far the two are apart in the square where they differ most, of 255. `stride` is the bytes of a row. */
export function largestDifference(one: Uint8Array, other: Uint8Array, stride: number): number {
  const across = Math.ceil(stride / SQUARE);
  let largest = 0;
  for (let top = 0; top * stride < one.length; top += SQUARE) {
    const sums = new Int32Array(across);
    const end = Math.min(one.length, (top + SQUARE) * stride);
    for (let at = top * stride, column = 0; at < end; at += 1, column = column + 1 === stride ? 0 : column + 1) {
      sums[column >> 5]! += one[at]! - other[at]!;
    }
    const rows = (end - top * stride) / stride;
    for (const [index, sum] of sums.entries()) {
      const columns = Math.min(SQUARE, stride - index * SQUARE);
      largest = Math.max(largest, Math.abs(sum) / (rows * columns));
    }
  }
  return largest;
}
