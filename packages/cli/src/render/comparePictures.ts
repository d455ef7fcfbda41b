import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Pixels } from '../page/messages.ts';

/** A side of the squares that are compared. */
const SQUARE = 16;
/** A missing blur may leave the light of a square as it is, and takes little from the contrast of soft footage. */
const CONTRAST_COUNTS = 1.6;

/** Pictures that were taken of the page, one behind the other, in the form in which pages hand over their own. */
export async function unpack(jpegs: Uint8Array[], pixels: Pixels, signal: AbortSignal): Promise<Uint8Array> {
  const input = pipeInput('-f', 'image2pipe', '-c:v', 'mjpeg', '-probesize', '32', '-threads', '1');
  const conversion =
    pixels === 'yuv420p' ? ['-vf', 'scale=in_color_matrix=bt601:out_color_matrix=bt709:out_range=tv'] : [];
  const output = ['-filter_threads', '1', '-threads', '1', '-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1'];
  return (await runFfmpeg([...input, ...conversion, ...output], { input: Buffer.concat(jpegs), signal })).output;
}

/**
 * How far two pictures are apart in the square where they differ most, of 255: in its light, or in its contrast, which goes
 * with a blur. Neither feels much of how edges are smoothed.
 */
export function largestDifference(
  one: Uint8Array,
  other: Uint8Array,
  { width, pixels }: { width: number; pixels: Pixels },
): number {
  const perPixel = pixels === 'yuv420p' ? 1 : 4; // a row of one plane, or all of a picture's row
  const stride = width * perPixel;
  const rows = one.length / stride;
  let largest = 0;
  for (let top = 0; top < rows; top += SQUARE) {
    for (let left = 0; left < stride; left += SQUARE * perPixel) {
      const square = { start: top * stride + left, across: Math.min(SQUARE * perPixel, stride - left), stride };
      const down = Math.min(SQUARE, rows - top);
      const [a, b] = [look(one, square, down), look(other, square, down)];
      const contrast = Math.abs(a.contrast - b.contrast) * CONTRAST_COUNTS;
      largest = Math.max(largest, Math.abs(a.light - b.light), contrast);
    }
  }
  return largest;
}

/** Small and often called, so that it is compiled early: the encoder gets no pictures meanwhile. */
function look(
  picture: Uint8Array,
  { start, across, stride }: Record<'start' | 'across' | 'stride', number>,
  down: number,
) {
  let [sum, squares] = [0, 0];
  for (let row = start; row < start + down * stride; row += stride) {
    for (let at = row; at < row + across; at += 1) {
      const value = picture[at]!;
      sum += value;
      squares += value * value;
    }
  }
  const light = sum / (across * down);
  return { light, contrast: Math.sqrt(Math.max(0, squares / (across * down) - light * light)) };
}
