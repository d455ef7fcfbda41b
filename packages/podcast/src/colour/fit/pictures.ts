/*
 * Turns stills into flat arrays of red, green and blue between 0 and 1, and measures them.
 * readStill has ffmpeg shrink and decode a file into a Picture; joined and inBox cut bare pixel
 * arrays out of pictures, and each, quantiles and meanOf reduce such arrays to numbers. A bare
 * array no longer knows its width and height, so boxes have to be taken while the picture is still
 * whole.
 */
import { clamp } from '@vantora/core/grading/curveTables.ts';
import type { Color } from '@vantora/core/grading/cubeLut.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';

/** Red, green and blue of each pixel, from 0 to 1, row after row. */
export interface Picture {
  width: number;
  height: number;
  pixels: Float32Array;
}

/** What is measured does not need more, and a picture of a camera has a hundred times as many. */
const widest = 480;
/**
 * The quotes keep the commas inside the expressions from ending the filter. A still of 1920 by
 * 1080 comes out as 480 by 270, and one of 480 or narrower keeps its size.
 */
const small = `scale='min(iw,${widest})':'if(gt(iw,${widest}),max(1,round(ih*${widest}/iw)),ih)':flags=area`;

/** Reads a still small enough to measure. */
export async function readStill(file: string, signal?: AbortSignal): Promise<Picture> {
  const { output } = await runFfmpeg(
    [
      ...fileInput(file),
      ...['-frames:v', '1', '-vf', small, '-pix_fmt', 'rgb24', '-f', 'image2pipe', '-c:v', 'pam', 'pipe:1'],
    ],
    { signal },
  );
  const end = output.indexOf('ENDHDR\n');
  const header = output.toString('latin1', 0, Math.max(0, end));
  const [width, height] = ['WIDTH', 'HEIGHT'].map((name) =>
    Number(new RegExp(`^${name} (\\d+)$`, 'm').exec(header)?.[1]),
  );
  const bytes = output.subarray(end + 'ENDHDR\n'.length);
  // Without ENDHDR `end` is -1 and the header is empty, so the sizes are NaN and this throws; it
  // also throws unless there are exactly three bytes for each pixel.
  if (end < 0 || !width || !height || bytes.length !== width * height * 3)
    throw new Error(`ffmpeg gave no picture for ${file}`);
  return { width, height, pixels: Float32Array.from(bytes, (value) => value / 255) };
}

export const colorAt = (pixels: Float32Array, at: number): Color => [
  pixels[at * 3]!,
  pixels[at * 3 + 1]!,
  pixels[at * 3 + 2]!,
];

/** The pixels of several pictures, or of a box in one. `most`: evenly spread, for what is tried many times. */
export function joined(pictures: readonly Picture[], most = Number.POSITIVE_INFINITY): Float32Array {
  const count = pictures.reduce((sum, { width, height }) => sum + width * height, 0);
  // With 1000 pixels and `most` 300 the step is 4, and 250 are taken. `seen` runs on from one
  // picture to the next, so the spacing holds across their borders.
  const step = Math.max(1, Math.ceil(count / most));
  const all = new Float32Array(Math.floor((count + step - 1) / step) * 3);
  let [seen, filled] = [0, 0];
  for (const { pixels } of pictures)
    for (let at = 0; at < pixels.length; at += 3, seen += 1)
      if (seen % step === 0) {
        all.set(pixels.subarray(at, at + 3), filled);
        filled += 3;
      }
  return all.subarray(0, filled);
}

export function inBox({ width, height, pixels }: Picture, box: Box): Float32Array {
  // Shares of the picture become whole pixels, cut off at its edges; a box wholly outside gives an
  // empty array.
  const [left, right] = [box.x, box.x + box.width].map((x) => clamp(Math.round(x * width), 0, width));
  const [top, bottom] = [box.y, box.y + box.height].map((y) => clamp(Math.round(y * height), 0, height));
  const rows: number[] = [];
  for (let y = top!; y < bottom!; y += 1)
    for (let at = (y * width + left!) * 3; at < (y * width + right!) * 3; at += 1) rows.push(pixels[at]!);
  return Float32Array.from(rows);
}

export function mapped({ width, height, pixels }: Picture, map: (color: Color) => Color): Picture {
  const out = new Float32Array(pixels.length);
  for (let at = 0; at < pixels.length / 3; at += 1) out.set(map(colorAt(pixels, at)), at * 3);
  return { width, height, pixels: out };
}

/** The value below which each share of them lies. */
export function quantiles(values: Float32Array, shares: readonly number[]): number[] {
  // toSorted copies, so the values handed in keep their order. Of ten values the share 0.5 reads
  // index 5 and a share of 1 the last; no values at all give 0.
  const sorted = values.toSorted();
  return shares.map((share) => sorted[Math.min(sorted.length - 1, Math.floor(share * sorted.length))] ?? 0);
}

/** One number for each pixel. */
export function each(pixels: Float32Array, read: (color: Color) => number): Float32Array {
  const values = new Float32Array(pixels.length / 3);
  for (let at = 0; at < values.length; at += 1) values[at] = read(colorAt(pixels, at));
  return values;
}

export function meanOf(pixels: Float32Array): Color | undefined {
  const count = pixels.length / 3;
  const sum: Color = [0, 0, 0];
  for (let at = 0; at < pixels.length; at += 1) sum[at % 3]! += pixels[at]!;
  return count ? (sum.map((value) => value / count) as Color) : undefined;
}
