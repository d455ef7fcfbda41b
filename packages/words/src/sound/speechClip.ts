import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { hasNoSound, soundOf } from './energies.ts';

/** Speech needs no more, and an hour of it stays below 11 MB. */
const encoding = ['-ac', '1', '-ar', '16000', '-c:a', 'libopus', '-b:a', '24k', '-f', 'ogg'];

/** A stretch of a recording as the speech service gets it; empty where the file has no sound. */
export async function speechClip(
  files: readonly string[],
  { start, seconds }: { start: Seconds; seconds: Seconds },
  signal: AbortSignal,
): Promise<Buffer> {
  const from = start > 0 ? ['-ss', String(start)] : [];
  try {
    const { output } = await runFfmpeg([...soundOf(files, ...from), '-t', String(seconds), ...encoding, 'pipe:1'], {
      signal,
    });
    return output;
  } catch (failure) {
    if (hasNoSound(failure)) return Buffer.alloc(0);
    throw failure;
  }
}
