import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';

/** Sound is cleaned as numbers from -1 to 1, one for each side in turn. */
export const channels = 2;
const perSecond = 48_000;
const asNumbers = ['-f', 'f32le', '-ac', String(channels), '-ar', String(perSecond)];

/** How many numbers a stretch has, always for both sides. */
export const numbersIn = (seconds: Seconds): number => Math.round(seconds * perSecond) * channels;

/** Where one begins in the middle of a file, its first sounds are wrong: each is told with the ones before. */
const settling: Seconds = 0.1;

/** Without `seconds` to the file's end. */
export async function readSound(
  file: string,
  { seconds, start }: { start: Seconds; seconds?: Seconds },
  signal: AbortSignal,
): Promise<Float32Array> {
  const before = Math.min(start, settling);
  const part = [
    ...['-ss', (start - before).toFixed(6)],
    ...(seconds === undefined ? [] : ['-t', (before + seconds).toFixed(6)]),
  ];
  const { output } = await runFfmpeg([...fileInput(file, ...part), '-vn', ...asNumbers, 'pipe:1'], {
    ...{ signal, background: true },
  });
  return new Float32Array(new Uint8Array(output).buffer, 0, Math.floor(output.length / 4)).subarray(numbersIn(before));
}

/** A sound file without loss, whole or not at all. `parts` come one after another. */
export async function writeSound(
  target: string,
  parts: () => AsyncIterable<Float32Array>,
  signal: AbortSignal,
): Promise<void> {
  await replaceWhole(target, async (temporary) => {
    const depth = ['-c:a', 'flac', '-sample_fmt', 's32', '-bits_per_raw_sample', '24'];
    const run = startFfmpeg([...pipeInput(...asNumbers), ...depth, '-f', 'flac', temporary], {
      ...{ signal, background: true, silenceMs: 600_000 },
    });
    try {
      for await (const part of parts()) await run.write(new Uint8Array(part.buffer, part.byteOffset, part.byteLength));
      run.finish();
      await run.done;
    } finally {
      await run.end();
    }
  });
}
