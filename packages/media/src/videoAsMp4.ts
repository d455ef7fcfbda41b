import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { basename, join } from 'node:path';
import { nameWithEnding } from './conversion.ts';

/** Containers of old cameras, discs and recorders. */
export const isConvertedVideo = (file: string) => /\.(?:mpe?g|vob|avi|wmv)$/i.test(file);

/** Fields become whole pictures and pixels square: nobody who shows the film asks for either. */
const upright = "yadif=deint=interlaced,scale='trunc(iw*max(sar,1/1000)/2)*2':'trunc(ih/2)*2',setsar=1";

export interface ConversionOptions {
  signal?: AbortSignal | undefined;
  /** Share of the work that is done, 0 to 1. */
  onProgress?: ((done: number) => void) | undefined;
}

/** A copy in `folder` that pages play. */
export async function videoAsMp4(file: string, folder: string, options: ConversionOptions = {}): Promise<string> {
  const { signal, onProgress } = options;
  const output = join(folder, nameWithEnding(file, '.mp4'));
  const picture = ['-map', '0:V:0', '-vf', upright, '-c:v', 'libx264', '-preset', 'fast', '-crf', '18', '-pix_fmt', 'yuv420p']; // prettier-ignore
  const sound = ['-map', '0:a:0?', '-c:a', 'aac', '-b:a', '192k'];
  try {
    const { seconds } = await probe(file, signal);
    await runFfmpeg([...fileInput(file), ...picture, ...sound, '-movflags', '+faststart', output], {
      ...(signal && { signal }),
      background: true,
      onProgress: (progress) => seconds && onProgress?.(Math.min(1, progress.seconds / seconds)),
    });
    if (!(await probe(output, signal)).video) throw new Error('no playable video in the output');
    return output;
  } catch (cause) {
    signal?.throwIfAborted();
    if (cause instanceof Refusal || (cause instanceof MediaFailure && cause.reason === 'missing')) throw cause;
    throw new Refusal(`${basename(file)} could not be converted to a video the app can play.`, { cause });
  }
}
