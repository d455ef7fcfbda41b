/*
 * Sorts a clip by its loudest peak, which ffmpeg's volumedetect filter writes to the log. A failed
 * run leaves an empty log and so gives "unknown".
 */
import { pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';

export type Level = 'silent' | 'quiet' | 'normal' | 'unknown';

/** How loud a clip is at most. Never fails. */
export async function levelOf(bytes: Uint8Array): Promise<Level> {
  const meter = [...pipeInput(), '-loglevel', 'info', '-vn', '-af', 'volumedetect', '-f', 'null', '-'];
  const { log } = await runFfmpeg(meter, { input: bytes }).catch(() => ({ log: '' }));
  return levelFrom(log);
}

export function levelFrom(log: string): Level {
  // "max_volume: -42.5 dB" gives "quiet"; exactly -60 is still "quiet" and exactly -30 is
  // "normal".
  const loudest = Number(/max_volume: (-?[\d.]+) dB/.exec(log)?.[1] ?? NaN);
  if (Number.isNaN(loudest)) return 'unknown';
  if (loudest < -60) return 'silent';
  return loudest < -30 ? 'quiet' : 'normal';
}
