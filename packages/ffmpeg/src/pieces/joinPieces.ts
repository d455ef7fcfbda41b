import { replaceWhole } from '@vantora/system/files/writeWhole.ts';

import { fileInput } from '../inputs.ts';
import { runFfmpeg } from '../runFfmpeg.ts';
import { dissolve } from './dissolve.ts';
import { videoInfo } from './videoInfo.ts';

/** The first frames of a file. */
export interface Piece {
  file: string;
  frames: number;
}

interface Output {
  /** An MP4 without sound. */
  output: string;
  signal?: AbortSignal;
}

interface Film extends Output {
  fps: number;
  width: number;
  height: number;
}

/** One piece fades into the next. */
export function joinPieces(pieces: readonly Piece[], film: Film & { fadeSeconds: number }): Promise<string> {
  const { fps, width, height, fadeSeconds } = film;
  const chains = pieces.map(
    ({ frames }, at) =>
      `[${at}:v]trim=end_frame=${frames},setpts=PTS-STARTPTS,fps=${fps},scale=${width}:${height},setsar=1,format=yuv420p[p${at}]`,
  );
  let joined = 'p0';
  let offset = 0;
  for (let at = 1; at < pieces.length; at += 1) {
    offset += pieces[at - 1]!.frames / fps - fadeSeconds;
    chains.push(dissolve([joined, `p${at}`], `j${at}`, { offset, seconds: fadeSeconds }));
    joined = `j${at}`;
  }
  return encode(pieces, chains, { last: joined, frames: Math.round(offset * fps) + pieces.at(-1)!.frames }, film);
}

/**
 * End to end. Each piece begins with the picture that the one before it ends with, which is shown once. `least`: the last
 * picture stays until then.
 */
export function concatPieces(pieces: readonly Piece[], film: Film & { least?: number }): Promise<string> {
  const { fps, width, height, least = 0 } = film;
  const shown = pieces.reduce((sum, { frames }) => sum + frames - 1, 1);
  const frames = Math.max(shown, Math.ceil(least * fps));
  const chains = pieces.map(
    ({ frames }, at) =>
      `[${at}:v]trim=start_frame=${at ? 1 : 0}:end_frame=${frames},setpts=PTS-STARTPTS,scale=${width}:${height},setsar=1,format=yuv420p[p${at}]`,
  );
  const all = pieces.map((_, at) => `[p${at}]`).join('');
  const held = frames > shown ? `,tpad=stop_mode=clone:stop=${frames - shown}` : '';
  chains.push(`${all}concat=n=${pieces.length}:v=1:a=0,${counted(fps)}${held}[v]`);
  return encode(pieces, chains, { last: 'v', frames }, film);
}

/** The end fades into the beginning, so that the last picture leads to the first. Shorter by the fade. */
export async function makeLoop(file: string, loop: Output & { fadeSeconds: number }): Promise<string> {
  const { frames, fps } = await videoInfo(file, loop.signal);
  const seam = Math.round(loop.fadeSeconds * fps);
  if (seam < 1 || 2 * seam >= frames) throw new RangeError(`${frames} frames cannot loop with a fade of ${seam}.`);
  const part = (name: string, from: number, to: number) =>
    `[0:v]fps=${fps},trim=start_frame=${from}:end_frame=${to},setpts=PTS-STARTPTS[${name}]`;
  const chains = [
    part('body', seam, frames - seam),
    part('tail', frames - seam, frames),
    part('head', 0, seam),
    dissolve(['tail', 'head'], 'seam', { offset: 0, seconds: seam / fps }),
    `[body][seam]concat=n=2:v=1:a=0,format=yuv420p,${counted(fps)}[v]`,
  ];
  return encode([{ file }], chains, { last: 'v', frames: frames - seam }, loop);
}

/** Times by number; the last picture stays. Older FFmpegs lose one more at the end, so there is one more. */
const counted = (fps: number) => `setpts=N/(${fps}*TB),fps=${fps}:eof_action=pass,tpad=stop_mode=clone:stop=1`;

/** Some versions of FFmpeg repeat the last picture up to where the input ended, so `frames` says where to stop. */
async function encode(
  inputs: readonly { file: string }[],
  chains: string[],
  { last, frames }: { last: string; frames: number },
  { output, signal }: Output,
) {
  const graph = ['-filter_complex', chains.join(';'), '-map', `[${last}]`, '-frames:v', String(frames)];
  const coding = ['-an', '-c:v', 'libx264', '-crf', '16', '-pix_fmt', 'yuv420p', '-f', 'mp4'];
  const files = inputs.flatMap(({ file }) => fileInput(file));
  await replaceWhole(output, (temporary) => runFfmpeg([...files, ...graph, ...coding, temporary], { signal }));
  return output;
}
