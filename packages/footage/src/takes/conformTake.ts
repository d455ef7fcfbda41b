/** A take that was made elsewhere comes in another size, often with bars: it gets the framing of the footage it stands in. */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Bounds, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { colourTags, matrixOf } from '../seams/frames.ts';

const sampledAt = [0.1, 0.3, 0.5, 0.7, 0.9];
/** Of the frame, in each direction: what is left between wider bars is no picture of the person. */
const leastInner = 0.4;
const aspectTolerance = 0.03;
const knownAspects = [16 / 9, 9 / 16, 4 / 3, 3 / 4, 1, 4 / 5, 5 / 4, 3 / 2, 2 / 3, 1.85, 2, 21 / 9, 2.39];
/** The edge of a bar is soft. */
const margin = 2;
/** Of 255: compression leaves some noise in black. */
const black = 24;

export type Bars = Record<'left' | 'right' | 'top' | 'bottom', number>;

/** How far a frame is black from each side. `gray`: one byte for each pixel. */
export function barsOf(gray: Uint8Array, { width, height }: Size): Bars {
  const isBlack = (from: number, step: number, count: number) => {
    let lit = 0;
    for (let at = 0; at < count; at++) if (gray[from + at * step]! > black) lit++;
    return lit <= count * 0.01;
  };
  const row = (y: number) => isBlack(y * width, 1, width);
  const column = (x: number) => isBlack(x, width, height);
  const measure = (length: number, is: (at: number) => boolean) => {
    let bar = 0;
    while (bar < length && is(bar)) bar++;
    return bar === length ? 0 : bar; // a black frame has no bars
  };
  return {
    left: measure(width, column),
    right: measure(width, (at) => column(width - 1 - at)),
    top: measure(height, row),
    bottom: measure(height, (at) => row(height - 1 - at)),
  };
}

/** The picture between the bars, or the whole frame where that is none that anybody films. */
export function conformCrop(found: readonly Bars[], frame: Size, target: Size): Bounds {
  const bar = (side: keyof Bars) => found.map((bars) => bars[side]).toSorted((a, b) => a - b)[(found.length - 1) >> 1]!;
  const bars = { left: bar('left'), right: bar('right'), top: bar('top'), bottom: bar('bottom') };
  const [width, height] = [frame.width - bars.left - bars.right, frame.height - bars.top - bars.bottom];
  const isLike = (aspect: number) => Math.abs(width / height / aspect - 1) <= aspectTolerance;
  const isPicture =
    width >= frame.width * leastInner &&
    height >= frame.height * leastInner &&
    [...knownAspects, target.width / target.height].some(isLike);
  if (!isPicture) return { left: 0, top: 0, ...frame };
  const shaved = (side: keyof Bars) => (bars[side] > 0 ? bars[side] + margin : 0);
  const [left, top] = [shaved('left'), shaved('top')];
  return { left, top, width: frame.width - left - shaved('right'), height: frame.height - top - shaved('bottom') };
}

/** The middle of it in the shape of the target, `punch` times as close. */
export function fitCrop({ left, top, width, height }: Bounds, target: Size, punch: number): Bounds {
  const aspect = target.width / target.height;
  const whole = width / height > aspect ? { width: height * aspect, height } : { width, height: width / aspect };
  const inner = { width: Math.round(whole.width / punch), height: Math.round(whole.height / punch) };
  return {
    ...inner,
    left: Math.round(left + (width - inner.width) / 2),
    top: Math.round(top + (height - inner.height) / 2),
  };
}

export const evenSize = ({ width, height }: Size): Size => ({ width: width & ~1, height: height & ~1 });

/** Writes the take in the size of its footage to `output`. */
export async function conformTake(
  take: string,
  output: string,
  { like, punch, signal }: { like: Size; punch: number; signal: AbortSignal },
): Promise<void> {
  const { seconds, video } = await probe(take, signal);
  if (!video) throw new Error('conformTake: no frame of the take to read');
  const target = evenSize(like);
  const duration = video.seconds ?? seconds ?? 0;
  const bars = [];
  for (const share of sampledAt) {
    const gray = await readGray(take, video, duration * share, signal);
    if (gray) bars.push(barsOf(gray, video));
  }
  if (!bars.length) throw new Error('conformTake: no frame of the take to read');
  const crop = fitCrop(conformCrop(bars, video, target), target, punch);
  const toned = await toneMap(take, video);
  const picture = [
    ...toned,
    `crop=${crop.width}:${crop.height}:${crop.left}:${crop.top}`,
    `scale=${target.width}:${target.height}:flags=lanczos:in_color_matrix=${toned.length ? 'bt709' : matrixOf(video)}:out_color_matrix=bt709:out_range=tv`,
    'setsar=1,format=yuv420p',
  ].join(',');
  await encodeTake(take, output, picture, signal);
}

/** The take through these filters, its sound as it is. */
export const encodeTake = (take: string, output: string, picture: string, signal: AbortSignal): Promise<void> =>
  encodePicture([take], output, ['-map', '0:V:0', '-vf', picture], signal);

/** The first file is the take. */
export async function encodePicture(
  files: readonly string[],
  output: string,
  picture: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  const coding = ['-c:v', 'libx264', '-preset', 'medium', '-crf', '14', ...colourTags, '-color_range', 'tv'];
  await runFfmpeg(
    [
      ...[...files.flatMap((file) => fileInput(file)), ...picture, '-map', '0:a?'],
      ...[...coding, '-c:a', 'copy', '-movflags', '+faststart', '-f', 'mp4', output],
    ],
    { signal },
  );
}

async function readGray(file: string, { width, height }: VideoFacts, at: Seconds, signal: AbortSignal) {
  const picture = ['-frames:v', '1', '-vf', `scale=${width}:${height},format=gray`, '-f', 'rawvideo', 'pipe:1'];
  const { output } = await runFfmpeg([...fileInput(file, '-ss', at.toFixed(3)), '-an', ...picture], { signal });
  return output.length >= width * height ? output : undefined;
}
