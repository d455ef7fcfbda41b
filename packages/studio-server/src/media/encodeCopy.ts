import type { CodecMapEntry } from '@vantora/core/marks.ts';
import { FFMPEG_SILENCE_MS } from '@vantora/core/limits.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { lstat, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fitInto } from './copyBox.ts';

export type CopyVariant = CodecMapEntry['variant'];

export interface CopyRequest {
  file: string;
  media: MediaFacts;
  variant: CopyVariant;
  box: Size;
  /** Where the pieces of a long copy are kept until it is whole. */
  pieces: string;
  signal: AbortSignal;
  /** Nobody waits for it. */
  background: boolean;
  /** Seconds of the film that are done. */
  onProgress?: (seconds: number) => void;
}

/** A film longer than this is made in pieces, each whole by itself, so that what was done before an end is not lost. */
const longSeconds = 60;
const pieceSeconds = 20;

// A picture that stands alone every half second makes any moment quick to reach. Without pictures that wait for later
// ones, pieces begin and end exactly where they say.
const pictureCoding = {
  vp8: ['-c:v', 'libvpx', '-auto-alt-ref', '0', '-deadline', 'realtime', '-cpu-used', '8', '-crf', '12', '-b:v', '4M', '-threads', '4', '-g', '15'], // prettier-ignore
  h264: ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '21', '-g', '15', '-bf', '0'],
};
const soundCoding = { vp8: ['-ac', '2', '-c:a', 'libopus'], h264: ['-ac', '2', '-c:a', 'aac'] };
const ending = { vp8: 'webm', h264: 'mp4' };

/** Makes a copy that a browser can play. A long one goes on where an earlier try has stopped. */
export async function encodeCopy(request: CopyRequest, target: string): Promise<void> {
  const { file, media, variant, pieces } = request;
  const { audio, video, seconds } = media;
  const sound = (input: number) => (audio ? ['-map', `${input}:a:${audio.number}`, ...soundCoding[variant]] : []);
  const place = variant === 'h264' ? ['-movflags', '+faststart'] : [];
  if ((video?.seconds ?? seconds ?? 0) < longSeconds) {
    const source = fileInput(file, ...pictureDecoder(video));
    await runCopy(request, [...source, ...(await pictureArguments(request)), ...sound(0), ...place, target], 0);
    return;
  }
  const list = await encodePieces(request);
  // A piece that is a playlist would have other files of this computer read.
  const joined = [
    '-f',
    'concat',
    '-protocol_whitelist',
    'file',
    '-format_whitelist',
    'concat,mov,matroska',
    '-i',
    list,
  ];
  const heard = audio ? fileInput(file) : [];
  await runCopy(request, [...joined, ...heard, '-map', '0:v:0', '-c:v', 'copy', ...sound(1), ...place, target]);
  await rm(pieces, { recursive: true, force: true });
}

/** `from`: where in the film a run begins that encodes pictures. Joining them is quick, and held back by nobody. */
const runCopy = ({ signal, background, onProgress }: CopyRequest, args: readonly string[], from?: number) =>
  runFfmpeg(args, {
    signal,
    silenceMs: FFMPEG_SILENCE_MS,
    ...(from !== undefined && { background, onProgress: ({ seconds }) => onProgress?.(from + seconds) }),
  });

async function pictureArguments({ file, media: { video }, variant, box }: CopyRequest): Promise<string[]> {
  const pixels = variant === 'vp8' ? 'yuva420p' : 'yuv420p';
  const filters = [fitInto(box, { even: true }), ...(await toneMap(file, video)), `format=${pixels}`];
  return ['-map', '0:V:0', '-vf', filters.join(','), ...pictureCoding[variant]];
}

/** Answers the list of all pieces, those of earlier tries first. */
async function encodePieces(request: CopyRequest): Promise<string> {
  const { file, media, variant, pieces } = request;
  if (!(await holdsOnlyFiles(pieces))) await rm(pieces, { recursive: true, force: true });
  await makeFolders(pieces);
  const before = await readPieces(pieces);
  const done = before.reduce((sum, { seconds }) => sum + seconds, 0);
  const whole = media.video?.seconds ?? media.seconds!;
  const { num, den } = media.video?.frameRate ?? { num: 30, den: 1 };
  const frame = den / num;
  if (done < whole - frame) {
    const run = `run-${before.length}`;
    // Between two pictures, so that none is lost or shown twice.
    const from = done === 0 ? [] : ['-ss', (done - frame / 2).toFixed(6)];
    const cut = ['-f', 'segment', '-segment_time', String(pieceSeconds), '-reset_timestamps', '1'];
    const told = ['-segment_list', join(pieces, `${run}.csv`), '-segment_list_type', 'csv'];
    const source = fileInput(file, ...pictureDecoder(media.video), ...from);
    const target = join(pieces, `${run}-%05d.${ending[variant]}`);
    await runCopy(request, [...source, ...(await pictureArguments(request)), '-an', ...cut, ...told, target], done);
  }
  const list = join(pieces, 'all.txt');
  const names = (await readPieces(pieces)).map(({ name }) => `file '${name}'`);
  await writeFile(list, names.join('\n'));
  return list;
}

/** The folder may have come with a stranger's project: through a link, FFmpeg would read and write anywhere. */
async function holdsOnlyFiles(folder: string): Promise<boolean> {
  if (!(await unlessMissing(lstat(folder)))?.isDirectory()) return false;
  return (await readdir(folder, { withFileTypes: true })).every((entry) => entry.isFile());
}

/** Finished pieces in their order; FFmpeg lists each when it is whole. */
async function readPieces(folder: string): Promise<{ name: string; seconds: number }[]> {
  const names = (await unlessMissing(readdir(folder))) ?? [];
  const numberOf = (name: string) => Number(/\d+/.exec(name)?.[0]);
  const lists = names.filter((name) => name.endsWith('.csv')).toSorted((a, b) => numberOf(a) - numberOf(b));
  const pieces = [];
  for (const list of lists)
    for (const line of (await readFile(join(folder, list), 'utf8')).split('\n')) {
      const [name = '', start, end] = line.split(',');
      const seconds = Number(end) - Number(start);
      if (!/^run-\d+-\d+\.\w+$/.test(name)) continue;
      if (!(seconds > 0) || !(await unlessMissing(stat(join(folder, name))))?.size) continue;
      pieces.push({ name, seconds });
    }
  return pieces;
}
