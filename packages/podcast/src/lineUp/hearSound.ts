import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import { hasNoSound, soundOf } from '@vantora/words/sound/energies.ts';

/** Samples a second: enough for voices, and three hours take 170 MB. */
export const soundRate = 8000;
/** Onsets are told this often a second. */
export const onsetRate = 100;
const binSamples = soundRate / onsetRate;
/** The power of what no microphone keeps: below it there is only noise of its own. */
const faintest = 30;

export interface HeardSound {
  samples: Int16Array;
  /** By how much it gets louder; in rooms and microphones of all kinds this is what stays alike. */
  onsets: Float64Array;
}

/** Files that play together are heard as one sound; nothing where none of them has any. */
export async function hearSound(files: readonly string[], signal?: AbortSignal): Promise<HeardSound | undefined> {
  const run = startFfmpeg([...soundOf(files), '-ac', '1', '-ar', String(soundRate), '-f', 's16le', 'pipe:1'], {
    signal,
  });
  const parts: Buffer[] = [];
  for await (const part of run.output as AsyncIterable<Buffer>) parts.push(part);
  try {
    await run.done;
  } catch (failure) {
    if (hasNoSound(failure)) return undefined;
    throw failure;
  }
  const bytes = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0) & ~1);
  let at = 0;
  for (const part of parts) {
    bytes.set(part.subarray(0, bytes.length - at), at);
    at += part.length;
  }
  const samples = new Int16Array(bytes.buffer);
  return samples.length >= soundRate ? { samples, onsets: onsetsOf(samples) } : undefined;
}

export const secondsOf = ({ samples }: HeardSound): FileSeconds => samples.length / soundRate;

function onsetsOf(samples: Int16Array): Float64Array {
  const levels = new Float64Array(Math.floor(samples.length / binSamples));
  for (let bin = 0; bin < levels.length; bin++) {
    let sum = 0;
    for (let at = bin * binSamples; at < (bin + 1) * binSamples; at++) sum += samples[at]! * samples[at]!;
    levels[bin] = Math.log(sum / binSamples + faintest);
  }
  const onsets = levels.map((level, bin) =>
    bin < 3 ? 0 : Math.max(0, (level + levels[bin - 1]! - levels[bin - 2]! - levels[bin - 3]!) / 2),
  );
  const mean = onsets.reduce((sum, onset) => sum + onset, 0) / Math.max(1, onsets.length);
  return onsets.map((onset) => onset - mean);
}
