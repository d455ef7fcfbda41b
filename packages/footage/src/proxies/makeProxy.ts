/**
 * Working copies of camera files. A phone changes its frame rate as it films, a camera writes a codec that seeks badly: all
 * that is measured, planned or blended reads a copy with one rate, ordinary colours and a key frame in every second.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { FrameRate } from '@vantora/studio-contracts/exports/frameRate.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { randomBytes } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { probeFitsProxy, proxySize } from './fitsProxy.ts';

export interface ProxyPart {
  /** 0 to 1. */
  done: number;
  /** The picture that it has got to, as an address. */
  still?: string;
}

interface ProxyOptions {
  fps: FrameRate;
  signal?: AbortSignal;
  /** Of the source; without it there is no progress to tell. */
  duration?: Seconds;
  onPart?: (part: ProxyPart) => void;
}

const isMac = process.platform === 'darwin';
const jpegAddress = (bytes: Buffer) => `data:image/jpeg;base64,${bytes.toString('base64')}`;

/** Settles when the whole copy is at `target`. A source that needs no copy is taken over without a loss. */
export async function makeProxy(source: string, target: string, options: ProxyOptions): Promise<void> {
  const { duration, fps, onPart, signal } = options;
  if (await probeFitsProxy(source, fps, signal)) {
    const taken = ['-map', '0:V:0', '-map', '0:a?', '-c', 'copy', '-movflags', '+faststart', '-f', 'mp4'];
    return replaceWhole(target, (temporary) => runFfmpeg([...fileInput(source), ...taken, temporary], { signal }));
  }
  const still = onPart && duration ? join(dirname(target), `.still-${randomBytes(4).toString('hex')}.jpg`) : undefined;
  const toned = await toneMap(source, (await probe(source, signal)).video);
  let isOver = false;
  const onProgress = async ({ seconds }: { seconds: Seconds }) => {
    const picture = await readFile(still!).catch(() => undefined);
    const done = Math.min(1, seconds / duration!);
    if (!isOver) onPart!({ done, ...(picture?.length && { still: jpegAddress(picture) }) });
  };
  try {
    await replaceWhole(target, (temporary) =>
      runFfmpeg(proxyArgs(source, temporary, { fps, toned, still }), {
        signal,
        ...(still && { onProgress: (progress) => void onProgress(progress) }),
      }).finally(() => (isOver = true)),
    );
  } finally {
    if (still) await rm(still, { force: true });
  }
}

function proxyArgs(
  input: string,
  output: string,
  { fps, toned, still }: { fps: FrameRate; toned: readonly string[]; still: string | undefined },
): string[] {
  const scale = `scale='if(gte(iw,ih),min(${proxySize},iw),-2)':'if(gte(iw,ih),-2,min(${proxySize},ih))'`;
  const picture = toned.length
    ? [scale, 'format=yuv420p10le', ...toned].join(',')
    : `${scale}:out_color_matrix=bt709:out_range=tv`;
  // An odd side of the source would stay one that no player takes.
  const even = 'crop=trunc(iw/2)*2:trunc(ih/2)*2';
  const encoder = isMac
    ? ['-c:v', 'h264_videotoolbox', '-b:v', '12M', '-allow_sw', '1']
    : ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18'];
  const colours = ['-color_primaries', 'bt709', '-color_trc', 'bt709', '-colorspace', 'bt709'];
  return [
    ...fileInput(input, ...(isMac ? ['-hwaccel', 'videotoolbox'] : [])),
    ...['-map', '0:V:0', '-map', '0:a?'],
    ...['-vf', `${picture},fps=${fps.num}/${fps.den},${even},format=yuv420p`],
    ...[...encoder, '-g', '30', ...colours, '-c:a', 'aac', '-b:a', '160k'],
    ...['-map_metadata', '0', '-movflags', '+faststart', '-f', 'mp4', output],
    ...(still
      ? [
          ...['-map', '0:V:0', '-vf', `fps=1/2,${picture},scale=360:-2`, '-update', '1', '-atomic_writing', '1'],
          ...['-q:v', '6', '-an', '-f', 'image2', still],
        ]
      : []),
  ];
}

/** A small picture of a file at that second, as an address; nothing where it has none there. */
export async function grabStill(file: string, at: Seconds, signal?: AbortSignal): Promise<string | undefined> {
  const small = ['-frames:v', '1', '-an', '-vf', 'scale=360:-2,format=yuvj420p', '-q:v', '6'];
  const { output } = await runFfmpeg(
    [...fileInput(file, '-ss', String(at)), ...small, '-f', 'image2pipe', '-c:v', 'mjpeg', 'pipe:1'],
    { signal },
  );
  return output.length ? jpegAddress(output) : undefined;
}
