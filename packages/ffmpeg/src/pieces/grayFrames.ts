/*
 * Has FFmpeg turn a video into small grayscale pictures, returned as raw bytes. The size is
 * settled first from the video's facts, and w * h is then the length of each picture. One way in
 * seeks afresh for each moment; the other decodes a stretch in a single run and slices the output.
 */
import { fileInput } from '../inputs.ts';
import { runFfmpeg } from '../runFfmpeg.ts';
import { type VideoInfo, videoInfo } from './videoInfo.ts';

/** Small pictures to measure by: one byte for each pixel. */
export interface GrayFrames {
  frames: Uint8Array[];
  w: number;
  h: number;
}

interface Stretch {
  start: number;
  seconds: number;
}

const LONGER_SIDE = 320;

/** Pictures from the first moment of a stretch to just before its end; the whole video when none is given. */
export async function spacedGrayFrames(
  file: string,
  { count = 12, window, signal }: { count?: number; window?: Stretch; signal?: AbortSignal } = {},
): Promise<GrayFrames> {
  const info = await videoInfo(file, signal);
  const { w, h } = analysisSize(info);
  const { start, seconds } = window ?? { start: 0, seconds: info.pictureSeconds };
  const frames: Uint8Array[] = [];
  for (let at = 0; at < count; at += 1) {
    // Ten seconds and 12 pictures give steps of 9.9 / 11 = 0.9, the last at 9.9; a count of 1
    // takes the start alone.
    const moment = start + (Math.max(0, seconds - 0.1) * at) / Math.max(1, count - 1);
    const picture = ['-frames:v', '1', '-vf', `scale=${w}:${h},format=gray`, '-f', 'rawvideo', 'pipe:1'];
    const { output } = await runFfmpeg([...fileInput(file, '-ss', moment.toFixed(3)), ...picture], { signal });
    // A moment that yields no whole picture is skipped, so there may be fewer than `count`.
    if (output.length === w * h) frames.push(output);
  }
  return { frames, w, h };
}

/** All pictures of a stretch, `rate` of them a second. */
export async function grayFrames(
  file: string,
  { start, seconds, rate, signal }: Stretch & { rate: number; signal?: AbortSignal },
): Promise<GrayFrames> {
  const { w, h } = analysisSize(await videoInfo(file, signal));
  const input = fileInput(file, '-ss', String(start), '-t', String(seconds));
  const pictures = ['-vf', `fps=${rate},scale=${w}:${h},format=gray`, '-f', 'rawvideo', 'pipe:1'];
  const { output } = await runFfmpeg([...input, ...pictures], { signal });
  const length = Math.floor(output.length / (w * h));
  // The pictures are views of one buffer, so keeping one keeps all of it in memory.
  return { frames: Array.from({ length }, (_, at) => output.subarray(at * w * h, (at + 1) * w * h)), w, h };
}

function analysisSize({ width, height }: VideoInfo) {
  const scale = Math.min(1, LONGER_SIDE / Math.max(width, height));
  // 1920x1080 becomes 320x180; 100x75 is not enlarged and becomes 100x76.
  const even = (side: number) => Math.max(2, 2 * Math.round((side * scale) / 2));
  return { w: even(width), h: even(height) };
}
