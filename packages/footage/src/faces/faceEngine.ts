import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { createAskedHelper } from '@vantora/system/process/askedHelper.ts';
import type { Face, FaceLook, LookAt } from './face.ts';
import type { FaceQuestion } from './faces.process.ts';

/** Frames are looked at in this size; a face in the distance is still found. */
const side = 640;

export interface FaceEngine {
  lookAt: LookAt;
  end: () => Promise<void>;
}

/** `module`: the built `faces.process.ts`. */
export function createFaceEngine(module: string): FaceEngine {
  const helper = createAskedHelper<FaceQuestion, Face[]>(module, 'vantora-faces');
  return {
    async lookAt(file, at, signal): Promise<FaceLook | undefined> {
      const frame = await readFrame(file, at, signal);
      signal?.throwIfAborted();
      return frame && { size: { width: frame.width, height: frame.height }, faces: await helper.ask(frame) };
    },
    end: helper.end,
  };
}

async function readFrame(file: string, at: Seconds, signal: AbortSignal | undefined) {
  const { video } = await probe(file, signal);
  if (!video) return undefined;
  const scale = side / Math.max(video.width, video.height);
  const [width, height] = [video.width, video.height].map((pixels) => Math.max(1, Math.round(pixels * scale))) as [
    number,
    number,
  ];
  const picture = [...(await toneMap(file, video)), `scale=${width}:${height}`, 'format=rgb24'].join(',');
  const { output } = await runFfmpeg(
    [
      ...fileInput(file, '-ss', Math.max(0, at).toFixed(4)),
      ...['-an', '-frames:v', '1', '-vf', picture, '-f', 'rawvideo', 'pipe:1'],
    ],
    { signal },
  );
  const rgb = output.subarray(0, width * height * 3);
  return rgb.length === width * height * 3 ? { rgb, width, height } : undefined;
}
