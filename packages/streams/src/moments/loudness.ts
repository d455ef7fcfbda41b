/*
 * Has ffmpeg print one RMS level for each second of sound and reads the printed lines back into an
 * array whose index is the second.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { FfmpegOptions } from '@vantora/ffmpeg/startFfmpeg.ts';

const level = 'lavfi.astats.Overall.RMS_level';
const silence = -120;
/** One block of samples is one second. */
const filters = [
  'aresample=8000',
  'asetnsamples=n=8000',
  'astats=metadata=1:reset=1',
  `ametadata=print:key=${level}:file=-`,
].join(',');

/** How loud each second of a recording is, in dB. */
export async function measureLoudness(file: string, options: FfmpegOptions): Promise<number[]> {
  const { output } = await runFfmpeg([...fileInput(file), '-vn', '-af', filters, '-f', 'null', '-'], options);
  return parseLoudness(String(output));
}

/**
 * The pattern must spell the same key as `level`. A value such as `-inf` is no finite number and
 * becomes -120, which keeps its second in place.
 */
function parseLoudness(text: string): number[] {
  return [...text.matchAll(/lavfi\.astats\.Overall\.RMS_level=(\S+)/g)].map(([, value]) => {
    const db = Number(value);
    return Number.isFinite(db) ? db : silence;
  });
}
