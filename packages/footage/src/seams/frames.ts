/*
 * Reads single video frames as raw RGB bytes and writes such frames back as an H.264 file, both
 * through FFmpeg. Both directions use the same layout, three bytes a pixel without padding, so
 * frames that were read can go through an engine and on to the encoder.
 */
import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { basename } from 'node:path';

const scaler = 'flags=lanczos+accurate_rnd+full_chroma_int';
export const colourTags = ['-color_primaries', 'bt709', '-color_trc', 'bt709', '-colorspace', 'bt709'];

/** What a picture means by its numbers, where it does not say: the same guess that browsers make. */
export const matrixOf = ({ colour, codedHeight }: VideoFacts) =>
  /^(bt709|smpte170m|bt470bg|bt2020n?c)$/.test(colour.space)
    ? colour.space.replace('bt2020nc', 'bt2020')
    : codedHeight >= 720
      ? 'bt709'
      : 'smpte170m';

/** One frame as red, green and blue bytes. */
export async function readFrameRgb(
  file: string,
  { frame, fps }: { frame: number; fps: FrameRate },
  { width, height, crop, signal }: Size & { crop: Box | null; signal?: AbortSignal | undefined },
): Promise<Uint8Array> {
  const { video } = await probe(file, signal);
  const toned = await toneMap(file, video);
  const cut = crop ? [`crop=iw*${crop.width}:ih*${crop.height}:iw*${crop.x}:ih*${crop.y}`] : [];
  // Where tone mapping adds no filters, the matrix is named here, so that an unlabelled file is
  // read by the guess of `matrixOf` and not by the filter's default.
  const matrix = video && !toned.length ? `:in_color_matrix=${matrixOf(video)}` : '';
  const picture = [...toned, ...cut, `scale=${width}:${height}:${scaler}${matrix}`, 'format=rgb24'].join(',');
  // Seeks half a frame early, so that rounding cannot skip the wanted one: at 25 a second, frame
  // 45 begins at 1.8 s, and 1.78 lies between it and frame 44 at 1.76.
  const second = Math.max(0, ((frame - 0.5) * fps.den) / fps.num);
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, '-ss', second.toFixed(6)),
      ...['-an', '-frames:v', '1', '-vf', picture, '-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  // FFmpeg can end without an error and without a picture when the seek lies past the end, so the
  // bytes are counted: 64 by 48 needs 9216.
  if (output.length < width * height * 3) throw new Error(`no picture at frame ${frame} of ${basename(file)}`);
  return output.subarray(0, width * height * 3);
}

/** Writes frames of red, green and blue bytes as a video, whole or not at all. */
export async function encodeFrames(
  frames: readonly Uint8Array[],
  target: string,
  { width, height, fps, signal }: Size & { fps: FrameRate; signal?: AbortSignal | undefined },
): Promise<void> {
  const rate = `${fps.num}/${fps.den}`;
  const input = pipeInput('-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', `${width}x${height}`, '-r', rate);
  // The colour tags only label the stream; this filter does the conversion that makes the label
  // true.
  const picture = `scale=${scaler}:out_color_matrix=bt709:out_range=tv,format=yuv420p`;
  const coding = ['-c:v', 'libx264', '-preset', 'medium', '-crf', '14', ...colourTags, '-movflags', '+faststart'];
  await replaceWhole(target, async (temporary) => {
    const run = startFfmpeg([...input, '-vf', picture, '-an', ...coding, '-f', 'mp4', temporary], { signal });
    for (const frame of frames) await run.write(frame);
    run.finish();
    await run.done;
  });
}
