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

/** The loudest sample of each bin. `size` counts samples of all channels together. */
async function loudest(args: readonly string[], size: number, signal: AbortSignal): Promise<number[]> {
  const run = startFfmpeg([...args, '-f', 'f32le', 'pipe:1'], { signal });
  const bins: number[] = [];
  let peak = 0;
  let count = 0;
  let rest = Buffer.alloc(0);
  for await (const part of run.output as AsyncIterable<Buffer>) {
    const bytes = rest.length ? Buffer.concat([rest, part]) : part;
    const whole = bytes.length - (bytes.length % 4);
    // A view needs its start on a multiple of four.
    const aligned = bytes.byteOffset % 4 === 0 ? bytes : Buffer.from(bytes);
    const samples = new Float32Array(aligned.buffer, aligned.byteOffset, whole / 4);
    for (const sample of samples) {
      const level = Math.abs(sample);
      if (level > peak) peak = level;
      if (++count < size) continue;
      bins.push(peak);
      peak = count = 0;
    }
    rest = Buffer.from(bytes.subarray(whole));
  }
  if (count > 0) bins.push(peak);
  // A damaged end does not take away what came before it.
  await run.done.catch((failure: unknown) => {
    if (!bins.length || signal.aborted) throw failure;
  });
  if (!bins.length) throw new Error('ffmpeg produced no audio samples');
  return bins;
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
  let peaks = await loudest([...fileInput(file), ...map, ...filter], samplesPerBin, signal);
  while (peaks.length > mostBins)
    peaks = peaks.flatMap((peak, at) => (at % 2 ? [] : [Math.max(peak, peaks[at + 1] ?? 0)]));
  return { peaks: peaks.map(rounded) };
}

/** Bin i holds the loudest sample of any channel from i × `binSeconds` on; full scale is 1. */
export async function readPeaks(file: string, signal: AbortSignal): Promise<{ binSeconds: number; bins: number[] }> {
  const { map, channels } = await soundOf(file, signal);
  const size = peaksRate * binSeconds * channels;
  const bins = await loudest([...fileInput(file), ...map, '-ar', String(peaksRate)], size, signal);
  return { binSeconds, bins: bins.map(rounded) };
}
