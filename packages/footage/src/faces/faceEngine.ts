/*
 * Turns moments of a file into raw RGB frames with ffmpeg and has a helper process find the faces
 * in them. A single look also brings embeddings, while a look along a stretch asks for boxes only.
 * Both scale through `pictureOf`, so face positions belong to the scaled frame, whose size is
 * handed back with them.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { startPictures } from '@vantora/ffmpeg/readPictures.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createAskedHelper } from '@vantora/system/process/askedHelper.ts';
import type { Face, FaceLook, LookAlong, LookAt } from './face.ts';
import type { FaceQuestion } from './faces.process.ts';

/** Frames are looked at in this size; a face in the distance is still found. */
const side = 640;

/**
 * Whoever creates one has to call `end` when done with it, as the helper is shared by all its
 * looks.
 */
export interface FaceEngine {
  lookAt: LookAt;
  lookAlong: LookAlong;
  end: () => Promise<void>;
}

/** `module`: the built `faces.process.ts`. */
export function createFaceEngine(module: string): FaceEngine {
  const helper = createAskedHelper<FaceQuestion, Face[]>(module, 'vantora-faces');
  return {
    async lookAt(file, at, signal): Promise<FaceLook | undefined> {
      const frame = await readFrame(file, at, signal);
      signal?.throwIfAborted();
      // Without a frame the helper is not asked, and undefined is passed on.
      return frame && { size: { width: frame.width, height: frame.height }, faces: await helper.ask(frame) };
    },
    async lookAlong(file, { end, rate, start }, signal): Promise<FaceLook[]> {
      const seen = await pictureOf(file, signal);
      if (!seen) return [];
      const { height, picture, width } = seen;
      const span = ['-ss', Math.max(0, start).toFixed(4), '-t', (end - start).toFixed(4)];
      const run = await startPictures(
        [...[...fileInput(file, ...span), '-an', '-vf', `fps=${rate},${picture}`], ...['-f', 'rawvideo', 'pipe:1']],
        { ...(signal && { signal }), silenceMs: 600_000 },
      );
      try {
        const looks: FaceLook[] = [];
        // One buffer serves all pictures, so each answer has to be awaited before the next picture
        // overwrites it. At 640x360 it holds 691,200 bytes.
        for (const rgb = new Uint8Array(width * height * 3); await run.next(rgb);) {
          const faces = await helper.ask({ rgb, width, height, boxesOnly: true }, signal && { signal });
          looks.push({ size: { width, height }, faces });
        }
        // Awaited before returning, so that a failed run rejects instead of passing for a shorter
        // list.
        await run.done;
        return looks;
      } finally {
        // Also reached when a question fails or the signal aborts, so the run is not left behind.
        await run.end();
      }
    },
    end: helper.end,
  };
}

async function pictureOf(file: string, signal: AbortSignal | undefined) {
  const { video } = await probe(file, signal);
  if (!video) return undefined;
  // The longer edge becomes 640, also for smaller pictures: 1920x1080 and 320x180 both end up as
  // 640x360.
  const scale = side / Math.max(video.width, video.height);
  const [width, height] = [video.width, video.height].map((pixels) => Math.max(1, Math.round(pixels * scale))) as [
    number,
    number,
  ];
  const picture = [...(await toneMap(file, video)), `scale=${width}:${height}`, 'format=rgb24'].join(',');
  return { width, height, picture };
}

async function readFrame(file: string, at: Seconds, signal: AbortSignal | undefined) {
  const seen = await pictureOf(file, signal);
  if (!seen) return undefined;
  const { height, picture, width } = seen;
  const { output } = await runFfmpeg(
    [
      // A photograph has nothing left once a moment of it is looked for, not even the first.
      ...fileInput(file, ...(at > 0 ? ['-ss', at.toFixed(4)] : [])),
      ...['-an', '-frames:v', '1', '-vf', picture, '-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  const rgb = output.subarray(0, width * height * 3);
  // Past the end of the file there are too few bytes for a picture, which counts as no frame.
  return rgb.length === width * height * 3 ? { rgb, width, height } : undefined;
}
