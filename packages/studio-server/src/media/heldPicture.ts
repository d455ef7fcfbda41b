import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** The frame that shows at that second of a video, in its own size and colours. */
export async function readHeldPicture(
  file: string,
  video: VideoFacts,
  at: Seconds,
  signal: AbortSignal,
): Promise<{ picture: Buffer; ending: 'png' | 'jpg' }> {
  const { num, den } = video.frameRate ?? { num: 30, den: 1 };
  // FFmpeg gives the first frame from there on; what shows is the last one that began before.
  const from = Math.max(0, at - den / num + 0.001);
  const ending = video.hasAlpha ? 'png' : 'jpg';
  const coding = video.hasAlpha
    ? ['-c:v', 'png']
    : ['-c:v', 'mjpeg', '-q:v', '2', '-pix_fmt', 'yuvj444p', '-color_range', 'pc'];
  // JPEG knows one kind of colour only, and films have another.
  const colours = video.hasAlpha ? 'format=rgba' : 'scale=out_color_matrix=bt601:out_range=full';
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, ...pictureDecoder(video), '-ss', from.toFixed(4)),
      ...['-map', `0:${video.index}`, '-frames:v', '1'],
      ...['-vf', [...(await toneMap(video)), colours].join(',')],
      ...[...coding, '-f', 'image2pipe', 'pipe:1'],
    ],
    { signal },
  );
  if (!output.length) throw new Error(`The video has no picture at ${at} s.`);
  return { picture: output, ending };
}
