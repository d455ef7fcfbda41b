import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { fitInto } from './copyBox.ts';

export interface VideoPictureOptions {
  type: 'png' | 'jpeg';
  /** The picture is no larger; the video's own size without it. */
  within?: Size;
  signal: AbortSignal;
}

/** The frame that shows at that second of a video, in its own colours. */
export async function readVideoPicture(
  file: string,
  video: VideoFacts,
  at: Seconds,
  { type, within, signal }: VideoPictureOptions,
): Promise<Buffer> {
  const { num, den } = video.frameRate ?? { num: 30, den: 1 };
  // FFmpeg gives the first frame from there on; what shows is the last one that began before.
  const from = Math.max(0, at - den / num + 0.001);
  const isPng = type === 'png';
  const coding = isPng ? ['-c:v', 'png'] : ['-c:v', 'mjpeg', '-q:v', '2', '-pix_fmt', 'yuvj444p', '-color_range', 'pc'];
  // JPEG knows one kind of colour only, and films have another.
  const colours = isPng ? 'format=rgba' : 'scale=out_color_matrix=bt601:out_range=full';
  const filters = [...(within ? [fitInto(within)] : []), ...(await toneMap(file, video)), colours];
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, ...pictureDecoder(video), '-ss', from.toFixed(4)),
      ...['-map', `0:${video.index}`, '-frames:v', '1'],
      ...['-vf', filters.join(',')],
      ...[...coding, '-f', 'image2pipe', 'pipe:1'],
    ],
    { signal },
  );
  if (!output.length) throw new Error(`The video has no picture at ${at} s.`);
  return output;
}
