import { probe } from '@vantora/ffmpeg/probe.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';

const waveformRate = 8000;
const samplesPerBin = 80;
/** A longer sound is drawn from longer bins: no screen shows more. */
const mostBins = 50_000;

const peaksRate = 48_000;
const binSeconds = 0.05;

const rounded = (value: number) => Math.round(value * 1e4) / 1e4;

interface Bins {
  done: number[];
  peak: number;
  count: number;
}

/** A function of its own, since inside one that waits such a loop takes many times as long. */
function addSamples(bins: Bins, samples: Float32Array, size: number): void {
  let { peak, count } = bins;
  for (let at = 0; at < samples.length; at++) {
    const level = Math.abs(samples[at]!);
    if (level > peak) peak = level;
    if (++count < size) continue;
    bins.done.push(peak);
    peak = count = 0;
  }
  bins.peak = peak;
  bins.count = count;
}

interface Decoding {
  /** Samples of all channels together. */
  binSize: number;
  /** A damaged end takes away what came before it. */
  isWhole: boolean;
  signal: AbortSignal;
}

/** The loudest sample of each bin. */
async function loudest(args: readonly string[], { binSize, isWhole, signal }: Decoding): Promise<number[]> {
  const run = startFfmpeg([...args, '-f', 'f32le', 'pipe:1'], { signal });
  const bins: Bins = { done: [], peak: 0, count: 0 };
  let rest = Buffer.alloc(0);
  for await (const part of run.output as AsyncIterable<Buffer>) {
    const bytes = rest.length ? Buffer.concat([rest, part]) : part;
    const whole = bytes.length - (bytes.length % 4);
    // A view needs its start on a multiple of four.
    const aligned = bytes.byteOffset % 4 === 0 ? bytes : Buffer.from(bytes);
    addSamples(bins, new Float32Array(aligned.buffer, aligned.byteOffset, whole / 4), binSize);
    rest = Buffer.from(bytes.subarray(whole));
  }
  if (bins.count > 0) bins.done.push(bins.peak);
  await run.done.catch((failure: unknown) => {
    if (isWhole || !bins.done.length || signal.aborted) throw failure;
  });
  if (!bins.done.length) throw new Error('ffmpeg produced no audio samples');
  return bins.done;
}

async function soundOf(file: string, signal: AbortSignal) {
  const { audio } = await probe(file, signal);
  if (!audio) throw new Error('no audio stream');
  return { map: ['-map', `0:a:${audio.number}`, '-vn'], channels: audio.channels };
}

/** The outline of a sound, for drawing: as many numbers as the picture can use, over its whole length. */
export async function readWaveform(file: string, signal: AbortSignal): Promise<{ peaks: number[] }> {
  const { map } = await soundOf(file, signal);
  // Encoders begin with 1152 samples of nothing.
  const filter = ['-af', 'atrim=start_sample=1152', '-ac', '1', '-ar', String(waveformRate)];
  const how = { binSize: samplesPerBin, isWhole: false, signal };
  let peaks = await loudest([...fileInput(file), ...map, ...filter], how);
  while (peaks.length > mostBins)
    peaks = peaks.flatMap((peak, at) => (at % 2 ? [] : [Math.max(peak, peaks[at + 1] ?? 0)]));
  return { peaks: peaks.map(rounded) };
}

/** Bin i holds the loudest sample of any channel from i × `binSeconds` on; full scale is 1. */
export async function readPeaks(file: string, signal: AbortSignal): Promise<{ binSeconds: number; bins: number[] }> {
  const { map, channels } = await soundOf(file, signal);
  // Tools measure by them: half a sound would pass for all of it.
  const how = { binSize: peaksRate * binSeconds * channels, isWhole: true, signal };
  const bins = await loudest([...fileInput(file), ...map, '-ar', String(peaksRate)], how);
  return { binSeconds, bins: bins.map(rounded) };
}
