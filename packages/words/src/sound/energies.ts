import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { mixOf } from '@vantora/ffmpeg/mixOf.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

const usualRate = 16_000;
/** Keeps the logarithm of silence finite. */
const faintest = 1e-9;

interface Meter {
  size: number;
  sum: number;
  count: number;
  energies: number[];
}

/** A function of its own, since inside one that waits such a loop takes many times as long. */
function measure(meter: Meter, samples: Float32Array): void {
  let { sum, count } = meter;
  for (const sample of samples) {
    sum += sample * sample;
    if (++count < meter.size) continue;
    meter.energies.push(Math.log(sum / count + faintest));
    sum = count = 0;
  }
  Object.assign(meter, { sum, count });
}

/**
 * How loud a sound is, window after window: the logarithm of the mean square, for each size in samples. Bytes of floats
 * come in pieces of any length; a window that is not full at the end does not count.
 */
export function energyMeter(windows: readonly number[]) {
  const meters = windows.map((size): Meter => ({ size, sum: 0, count: 0, energies: [] }));
  let rest = Buffer.alloc(0);
  let samples = 0;
  return {
    push(part: Buffer) {
      const bytes = rest.length ? Buffer.concat([rest, part]) : part;
      const whole = bytes.length >> 2;
      // A view needs its start on a multiple of four.
      const aligned = bytes.byteOffset % 4 === 0 ? bytes : Uint8Array.prototype.slice.call(bytes);
      const heard = new Float32Array(aligned.buffer, aligned.byteOffset, whole);
      for (const meter of meters) measure(meter, heard);
      samples += whole;
      rest = Buffer.from(bytes.subarray(whole * 4));
    },
    finish: () => ({ samples, energies: meters.map(({ energies }) => Float32Array.from(energies)) }),
  };
}

/**
 * Files that play together, as one sound on their own clock: what begins late or has gaps is filled with silence, so that
 * a time that is heard is a time of the file.
 */
export function soundOf(files: readonly string[], ...options: string[]): string[] {
  const inputs = files.flatMap((file) => fileInput(file, ...options));
  const onTime = 'aresample=async=1:first_pts=0';
  const mix = `${mixOf(files.length)},${onTime}`;
  return [...inputs, '-vn', ...(files.length > 1 ? ['-filter_complex', mix] : ['-af', onTime])];
}

/** Files with pictures alone fail so. */
export const hasNoSound = (failure: unknown) =>
  failure instanceof MediaFailure && /does not contain any stream|matches no streams/.test(failure.log);

export async function mixEnergies(
  files: readonly string[],
  windows: readonly number[],
  { sr = usualRate, signal }: { sr?: number; signal?: AbortSignal } = {},
): Promise<{ seconds: Seconds; energies: Float32Array[] }> {
  const run = startFfmpeg([...soundOf(files), '-ac', '1', '-ar', String(sr), '-f', 'f32le', 'pipe:1'], { signal });
  const meter = energyMeter(windows);
  for await (const part of run.output as AsyncIterable<Buffer>) meter.push(part);
  await run.done;
  const { samples, energies } = meter.finish();
  return { seconds: samples / sr, energies };
}
