import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { infoOf } from '@vantora/ffmpeg/pieces/videoInfo.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';

/** `start` and `end`: frames of the cut. */
export interface LaidShot {
  file: string;
  start: number;
  end: number;
}

/** The cut with some of its shots in another version. Its sound stays. */
export async function layShots(
  cut: string,
  shots: readonly LaidShot[],
  { output, signal }: { output: string; signal: AbortSignal },
): Promise<string> {
  const { fps, height, width } = infoOf(await probe(cut, signal));
  // Filled up from the start: a shot that is only moved counts as ended as soon as it has begun.
  const chains = shots.flatMap(({ end, start }, at) => [
    `[${at + 1}:v]scale=${width}:${height},setsar=1,fps=${fps},tpad=start=${start}[l${at}]`,
    `[${at ? `o${at - 1}` : '0:v'}][l${at}]overlay=eof_action=pass:enable='between(n,${start},${end - 1})'[o${at}]`,
  ]);
  await runFfmpeg(
    [
      ...[cut, ...shots.map(({ file }) => file)].flatMap((file) => fileInput(file)),
      ...['-filter_complex', chains.join(';'), '-map', `[o${shots.length - 1}]`, '-map', '0:a?', '-c:a', 'copy'],
      ...['-c:v', 'libx264', '-crf', '16', '-pix_fmt', 'yuv420p', '-movflags', '+faststart', '-f', 'mp4', output],
    ],
    { signal },
  );
  return output;
}
