import { fileInput, pipeInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe, type VideoFacts } from '@vantora/ffmpeg/probe.ts';
import { readFrames } from '@vantora/ffmpeg/readFrames.ts';
import { startFfmpeg } from '@vantora/ffmpeg/startFfmpeg.ts';
import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { PictureEngine } from './engine/pictureEngine.ts';
import type { Rgb } from './engine/raster.ts';

/** Things are followed on frames whose longer side is this. */
const smallSide = 768;

export interface VideoCut {
  engine: Pick<PictureEngine, 'request'>;
  file: string;
  /** Of the file; without it, all. */
  span?: { start: Seconds; end: Seconds | null } | null;
  /** The thing that is kept, on one frame of the span. Without it, whatever each frame is of. */
  chosen?: { frameIndex: number; mask: PictureMask };
  /** An empty one on a disk with room. */
  folder: string;
  /** What was found before it was stopped lies here, for the next time. Not with a chosen thing. */
  kept?: string;
  signal: AbortSignal;
  onProgress: (stage: 'track' | 'write', done: number, total: number) => void;
}

/** Frames begin with the one that shows at the start. */
export function onFrames({ end, start }: Span, rate: number): Span & { frames: number } {
  const first = Math.floor(start * rate + 1e-6) / rate;
  return { start: first, end, frames: Math.max(1, Math.round((end - first) * rate)) };
}

/** Filters for frames as the film shows them: what was cut away before is black, and not there again. */
export async function seenPicture(file: string, video: VideoFacts): Promise<string[]> {
  return [...(await toneMap(file, video)), ...(video.hasAlpha ? ['format=gbrap', 'premultiply=inplace=1'] : [])];
}

/** Writes a copy without background, with its sound. Answers the file and the seconds of the first that it holds. */
export async function cutOutVideo(cut: VideoCut): Promise<{ file: string; covers: Span }> {
  const { chosen, engine, file, folder, kept = folder, onProgress, signal, span: wanted } = cut;
  const { seconds, video } = await probe(file, signal);
  if (!video?.frameRate || seconds === null) throw new Refusal('This file holds no video that could be cut out.');
  const rate = video.frameRate.num / video.frameRate.den;
  const span = onFrames({ start: wanted?.start ?? 0, end: Math.min(wanted?.end ?? seconds, seconds) }, rate);
  const size = { width: video.width, height: video.height };
  const scale = Math.min(1, smallSide / Math.max(size.width, size.height));
  const small = { width: Math.round(size.width * scale), height: Math.round(size.height * scale) };
  const looks = await seenPicture(file, video);

  const read = ({ height, width }: Size) => {
    const picture = [
      ...looks,
      `fps=${video.frameRate!.num}/${video.frameRate!.den}`,
      `scale=${width}:${height}`,
      'format=rgb24',
    ];
    const from = fileInput(file, ...pictureDecoder(video), '-ss', span.start.toFixed(6));
    const run = startFfmpeg(
      [...from, '-an', '-frames:v', String(span.frames), '-vf', picture.join(','), '-f', 'rawvideo', 'pipe:1'],
      { signal, background: true, silenceMs: 3_600_000 },
    );
    run.done.catch(() => {}); // its frames end then, which is told below
    const next = readFrames(run.output);
    return {
      end: run.end,
      async next(): Promise<Rgb | undefined> {
        const data = new Uint8Array(width * height * 3);
        return (await next(data)) ? { width, height, data } : undefined;
      },
    };
  };

  // The frames as they are thought in, and their masks: found from the chosen one on, forwards and then backwards.
  const pixels = small.width * small.height;
  const frames = await open(join(folder, 'frames'), 'w+');
  const masks = await open(join(kept, 'masks'), constants.O_RDWR | constants.O_CREAT);
  const output = join(folder, 'cut-out.webm');
  const frameAt = async (index: number): Promise<Rgb> => {
    const data = new Uint8Array(pixels * 3);
    await frames.read(data, 0, data.length, index * data.length);
    return { ...small, data };
  };
  try {
    let count = 0;
    const smallFrames = read(small);
    for (let frame = await smallFrames.next(); frame; frame = await smallFrames.next())
      await frames.write(frame.data, 0, frame.data.length, count++ * frame.data.length);
    signal.throwIfAborted();
    if (count === 0) throw new Refusal('This stretch of the clip holds no picture.');
    await track(count);
    await write(count);
  } finally {
    await Promise.all([frames.close(), masks.close()]);
  }
  return { file: output, covers: { start: span.start, end: span.end } };

  async function track(count: number): Promise<void> {
    const first = Math.min(count - 1, chosen?.frameIndex ?? 0);
    const firstMask = chosen && (await smallMask(chosen.mask, small));
    let done = Math.min(count, Math.floor((await masks.stat()).size / pixels));
    for (const [from, step] of [
      [first + done, 1],
      [first - 1, -1],
    ] as const) {
      let before = firstMask;
      for (let index = from; index >= 0 && index < count; index += step) {
        const frame = await frameAt(index);
        const mask =
          index === first && firstMask
            ? firstMask
            : await engine.request('followThing', { frame, ...(before && { before }) }, signal);
        if (chosen) before = mask;
        await masks.write(mask, 0, pixels, index * pixels);
        onProgress('track', ++done, count);
      }
    }
  }

  async function write(count: number): Promise<void> {
    const rawVideo = ['-f', 'rawvideo', '-pix_fmt', 'rgba', '-s', `${size.width}x${size.height}`];
    const encoder = startFfmpeg(
      [
        ...pipeInput(...rawVideo, '-r', `${video!.frameRate!.num}/${video!.frameRate!.den}`),
        ...fileInput(file, '-ss', span.start.toFixed(6), '-t', (count / rate).toFixed(6)),
        ...['-map', '0:v', '-map', '1:a?', '-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'],
        ...[
          '-crf',
          '22',
          '-b:v',
          '0',
          '-deadline',
          'good',
          '-cpu-used',
          '5',
          '-row-mt',
          '1',
          '-c:a',
          'libopus',
          output,
        ],
      ],
      { signal, background: true, silenceMs: 600_000 },
    );
    encoder.done.catch(() => {}); // told by the write that fails
    const whole = read(size);
    for (let index = 0; index < count; index++) {
      const frame = await whole.next();
      if (!frame) break;
      const mask = new Uint8Array(pixels);
      await masks.read(mask, 0, pixels, index * pixels);
      await encoder.write(await engine.request('drawFrame', { frame, small: await frameAt(index), mask }, signal));
      onProgress('write', index + 1, count);
    }
    await whole.end();
    encoder.finish();
    await encoder.done;
  }
}

async function smallMask({ alpha, height, width }: PictureMask, size: Size): Promise<Uint8Array> {
  const mask = await openPicture(alpha, { raw: { width, height, channels: 1 } });
  return mask.resize(size.width, size.height, { fit: 'fill' }).extractChannel(0).raw().toBuffer();
}
