import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { fileInput } from '../inputs.ts';
import { toneMap } from '../pictures.ts';
import { probe } from '../probe.ts';
import { runFfmpeg } from '../runFfmpeg.ts';
import { infoOf, type VideoInfo } from './videoInfo.ts';

export interface JoinedClip {
  file: string;
  /** It is shown up to here. Absent: to its end. */
  frames?: number | undefined;
}

/** At an even rate. */
export const countFrames = ({ fps, frames, pictureSeconds, vfr }: VideoInfo): number =>
  vfr ? Math.round(pictureSeconds * fps) : frames;

/** Takes a click out of a seam; nobody hears it otherwise. */
const fadeSeconds = 0.02;

/**
 * One take out of several, with their sound and in the size of the first. Each but the first begins with the picture that
 * the one before it ends with, which is shown once.
 */
export async function joinClips(
  clips: readonly JoinedClip[],
  { output, seconds, signal }: { output: string; seconds: Seconds; signal?: AbortSignal },
): Promise<string> {
  const known = await Promise.all(
    clips.map(async ({ file, frames }) => {
      const facts = await probe(file, signal);
      const info = infoOf(facts);
      const looks = await toneMap(file, facts.video);
      return { ...info, file, looks, end: frames ?? countFrames(info), hasSound: facts.audio !== null };
    }),
  );
  const { fps, height, width } = known[0]!;
  const chains = known.flatMap(({ end, fps: rate, hasSound, looks, vfr }, at) => {
    const start = at ? 1 : 0;
    const length = (end - start) / rate;
    const picture = [
      ...(vfr ? [`fps=${rate}`] : []),
      `trim=start_frame=${start}:end_frame=${end}`,
      'setpts=PTS-STARTPTS',
      ...looks,
      `scale=${width}:${height}:force_original_aspect_ratio=decrease:flags=lanczos`,
      `pad=${width}:${height}:(ow-iw)/2:(oh-ih)/2`,
      'setsar=1',
      ...(rate === fps ? [] : [`fps=${fps}`]),
      'format=yuv420p',
    ];
    const from = start / rate;
    const sound = hasSound
      ? [
          `[${at}:a]atrim=${from.toFixed(4)}:${(from + length).toFixed(4)}`,
          'asetpts=PTS-STARTPTS',
          `apad,atrim=end=${length.toFixed(4)}`,
          ...(at ? [`afade=d=${fadeSeconds}`] : []),
          ...(at < known.length - 1 ? [`afade=t=out:d=${fadeSeconds}:st=${(length - fadeSeconds).toFixed(4)}`] : []),
        ]
      : [`anullsrc=r=48000:cl=stereo,atrim=end=${length.toFixed(4)}`];
    return [
      `[${at}:v]${picture.join()}[v${at}]`,
      `${sound.join()},aresample=48000,aformat=channel_layouts=stereo[a${at}]`,
    ];
  });
  const all = known.map((_, at) => `[v${at}][a${at}]`).join('');
  // Times by number: a seam is no longer than any other frame.
  chains.push(`${all}concat=n=${known.length}:v=1:a=1[v][a]`, `[v]setpts=N/(${fps}*TB),fps=${fps}[out]`);
  await replaceWhole(output, (temporary) =>
    runFfmpeg(
      [
        ...known.flatMap(({ file }) => fileInput(file)),
        ...['-filter_complex', chains.join(';'), '-map', '[out]', '-map', '[a]', '-t', seconds.toFixed(3)],
        ...['-c:v', 'libx264', '-crf', '18', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-b:a', '192k'],
        ...['-movflags', '+faststart', '-f', 'mp4', temporary],
      ],
      { signal },
    ),
  );
  return output;
}
