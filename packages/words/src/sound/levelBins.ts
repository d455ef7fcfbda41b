import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { stat } from 'node:fs/promises';
import { soundOf } from './energies.ts';

export const binSeconds: Seconds = 0.005;
const rate = 16_000;
const binSamples = rate * binSeconds;
const longestRead = 120_000;
export const mostKept = 4;
/** Bins on either side that a smoothed level is the mean of: one loud sample makes no sound. */
const smoothedOver = 2;

/** How loud a recording is, 200 times a second. */
export interface LevelBins {
  /** The loudest sample of each, 1 being the loudest there is. */
  peaks: Float32Array;
  /** Below it nothing is said. */
  threshold: number;
  /** Whether speech and silence are far enough apart to tell. */
  reliable: boolean;
}

export function levelAt({ peaks }: Pick<LevelBins, 'peaks'>, bin: number): number {
  const [from, to] = [Math.max(0, bin - smoothedOver), Math.min(peaks.length, bin + smoothedOver + 1)];
  let sum = 0;
  for (let at = from; at < to; at++) sum += peaks[at]!;
  return to > from ? sum / (to - from) : 0;
}

/** Files that play together are heard as one sound. */
async function decodePeaks(files: readonly string[]): Promise<LevelBins> {
  try {
    const signal = timeLimit(longestRead);
    const run = startFfmpeg([...soundOf(files), '-ac', '1', '-ar', String(rate), '-f', 's16le', 'pipe:1'], {
      signal,
    });
    const meter = createMeter();
    for await (const part of run.output as AsyncIterable<Buffer>) meter.push(part);
    await run.done;
    return withThreshold(meter.finish());
  } catch (failure) {
    const why = failure instanceof Error ? failure.message : String(failure);
    throw new Refusal(`Could not read the recording's sound: ${why}`, { cause: failure });
  }
}

function createMeter() {
  const peaks: number[] = [];
  let rest = Buffer.alloc(0);
  let [loudest, count] = [0, 0];
  return {
    push(part: Buffer): void {
      const bytes = rest.length > 0 ? Buffer.concat([rest, part]) : part;
      const end = bytes.length - (bytes.length % 2);
      for (let at = 0; at < end; at += 2) {
        const level = Math.abs(bytes.readInt16LE(at));
        if (level > loudest) loudest = level;
        if (++count < binSamples) continue;
        peaks.push(loudest / 32768);
        loudest = count = 0;
      }
      rest = Buffer.from(bytes.subarray(end));
    },
    finish(): Float32Array {
      if (count > 0) peaks.push(loudest / 32768);
      return Float32Array.from(peaks);
    },
  };
}

/** Rooms differ, and so do microphones: what is quiet is told from the recording's own quietest and loudest parts. */
export function withThreshold(peaks: Float32Array): LevelBins {
  const levels = Float32Array.from(peaks, (_, bin) => levelAt({ peaks }, bin)).toSorted();
  const part = (share: number) => levels[Math.floor((levels.length - 1) * share)] ?? 0;
  const [quiet, loud] = [part(0.05), part(0.9)];
  const threshold = Math.min(Math.max(quiet * 2.5, 0.002), loud / 5);
  return { peaks, threshold, reliable: loud > 0.01 && quiet < loud / 8 };
}

/** Keeps what was read for as long as the files stay the same; the last few recordings only. */
export function createRecordingPeaks(decode = decodePeaks) {
  const known = new Map<string, Promise<LevelBins>>();
  const versionOf = async (files: readonly string[]) => {
    const facts = await Promise.all(files.map((file) => stat(file)));
    return JSON.stringify(files.map((file, at) => [file, facts[at]!.size, facts[at]!.mtimeMs]));
  };
  async function read(files: readonly string[], version: string): Promise<LevelBins> {
    const levels = await decode(files);
    if ((await versionOf(files)) === version) return levels;
    throw new Refusal('The recording changed while its sound was being read. Try the cut again.');
  }
  return async (files: readonly string[]): Promise<LevelBins> => {
    const version = await versionOf(files);
    let levels = known.get(version);
    if (!levels) {
      levels = read(files, version);
      known.set(version, levels);
      levels.catch(() => known.delete(version));
      const [oldest] = known.keys();
      if (known.size > mostKept) known.delete(oldest!);
    }
    return levels;
  };
}
