import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { startPictures } from '@vantora/ffmpeg/readPictures.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { type Pixels, pictureBytes } from '../page/messages.ts';

/** A side of the squares that are compared. */
const SQUARE = 16;
/** A missing blur may leave the light of a square as it is, and takes little from the contrast of soft footage. */
const CONTRAST_COUNTS = 1.6;

/** The light and the contrast of each square, one after the other. */
type Squares = Float32Array;

/** What is compared of pictures that were taken of a page: JPEG, one behind the other. */
export async function squaresIn(jpegs: Uint8Array[], pixels: Pixels, size: Size, signal: AbortSignal) {
  const input = pipeInput('-f', 'image2pipe', '-c:v', 'mjpeg', '-probesize', '32', '-threads', '1');
  // In the form in which pages hand over their own.
  const conversion =
    pixels === 'yuv420p' ? ['-vf', 'scale=in_color_matrix=bt601:out_color_matrix=bt709:out_range=tv'] : [];
  const output = ['-filter_threads', '1', '-threads', '1', '-f', 'rawvideo', '-pix_fmt', pixels, 'pipe:1'];
  const run = await startPictures([...input, ...conversion, ...output], { signal });
  run.write(Buffer.concat(jpegs)).then(run.finish, () => {}); // told by `done`
  const picture = new Uint8Array(pictureBytes(size, pixels));
  const squares: Squares[] = [];
  while (await run.next(picture)) squares.push(squaresOf(picture, size, pixels));
  await run.done;
  return squares;
}

export function squaresOf(picture: Uint8Array, { width }: Size, pixels: Pixels): Squares {
  const perPixel = pixels === 'yuv420p' ? 1 : 4; // a row of one plane, or all of a picture's row
  const stride = width * perPixel;
  const rows = picture.length / stride;
  const squares = new Float32Array(2 * Math.ceil(rows / SQUARE) * Math.ceil(width / SQUARE));
  let at = 0;
  for (let top = 0; top < rows; top += SQUARE) {
    for (let left = 0; left < stride; left += SQUARE * perPixel) {
      const square = { start: top * stride + left, across: Math.min(SQUARE * perPixel, stride - left), stride };
      look(picture, square, Math.min(SQUARE, rows - top), squares, at);
      at += 2;
    }
  }
  return squares;
}

/**
 * How far two pictures are apart in the square where they differ most, of 255: in its light, or in its contrast, which goes
 * with a blur. Neither feels much of how edges are smoothed.
 */
export function largestDifference(one: Squares, other: Squares): number {
  let largest = 0;
  for (let at = 0; at < one.length; at += 2) {
    const contrast = Math.abs(one[at + 1]! - other[at + 1]!) * CONTRAST_COUNTS;
    largest = Math.max(largest, Math.abs(one[at]! - other[at]!), contrast);
  }
  return largest;
}

/** Small and often called, so that it is compiled early: the encoder gets no pictures meanwhile. */
function look(
  picture: Uint8Array,
  { start, across, stride }: Record<'start' | 'across' | 'stride', number>,
  down: number,
  squares: Squares,
  at: number,
) {
  let [sum, ofSquares] = [0, 0];
  for (let row = start; row < start + down * stride; row += stride) {
    for (let pixel = row; pixel < row + across; pixel += 1) {
      const value = picture[pixel]!;
      sum += value;
      ofSquares += value * value;
    }
  }
  const light = sum / (across * down);
  squares[at] = light;
  squares[at + 1] = Math.sqrt(Math.max(0, ofSquares / (across * down) - light * light));
}
