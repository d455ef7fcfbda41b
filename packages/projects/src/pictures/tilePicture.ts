import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';

const width = 320;
const longestMs = 15_000;

/** A small JPEG of a picture or video that is in no project yet, as a data address. Null: its tile keeps a glyph. */
export async function tilePicture(file: string, stop?: AbortSignal): Promise<string | null> {
  const kind = kindOf(file);
  if (kind !== 'image' && kind !== 'video') return null;
  const signal = AbortSignal.any([timeLimit(longestMs), ...(stop ? [stop] : [])]);
  try {
    // Videos often begin black.
    const seek = kind === 'video' ? ['-ss', String(Math.min(1, ((await probe(file, signal)).seconds ?? 0) / 2))] : [];
    const picture = ['-frames:v', '1', '-vf', `scale='min(${width},iw)':-2`, '-f', 'mjpeg', 'pipe:1'];
    const { output } = await runFfmpeg([...fileInput(file, ...seek), ...picture], { signal });
    return output.length ? `data:image/jpeg;base64,${output.toString('base64')}` : null;
  } catch {
    stop?.throwIfAborted();
    return null;
  }
}
