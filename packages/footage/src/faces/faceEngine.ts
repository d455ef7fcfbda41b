import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { type Helper, startHelper } from '@vantora/system/process/startHelper.ts';
import type { Face, FaceLook, LookAt } from './face.ts';
import type { FaceAnswer, FaceQuestion } from './faces.process.ts';

/** Frames are looked at in this size; a face in the distance is still found. */
const side = 640;
/** The models take some hundred megabytes, which nobody should miss while no footage is worked on. */
const idleMs = 60_000;

export interface FaceEngine {
  lookAt: LookAt;
  end: () => Promise<void>;
}

/** Starts with the first question, and again after its process has ended. `module`: the built `faces.process.ts`. */
export function createFaceEngine(module: string): FaceEngine {
  let helper: Helper<FaceQuestion, FaceAnswer> | undefined;
  let last = 0;
  let idle: NodeJS.Timeout | undefined;
  const waiting = new Map<number, { settle: (faces: Face[]) => void; fail: (why: Error) => void }>();

  function start() {
    const started = startHelper<FaceQuestion, FaceAnswer>(module, 'vantora-faces');
    started.onMessage((answer) => {
      const asked = waiting.get(answer.id);
      waiting.delete(answer.id);
      if ('faces' in answer) asked?.settle(answer.faces);
      else asked?.fail(new Error(`The faces could not be read: ${answer.error}`));
    });
    void started.ended.then((why) => {
      if (helper === started) helper = undefined;
      for (const { fail } of waiting.values()) fail(why ?? new Error('The face engine was stopped.'));
      waiting.clear();
    });
    return started;
  }

  function ask(picture: Omit<FaceQuestion, 'id'>): Promise<Face[]> {
    helper ??= start();
    const [asked, id] = [helper, ++last];
    clearTimeout(idle);
    asked.hold(true);
    return new Promise<Face[]>((settle, fail) => {
      waiting.set(id, { settle, fail });
      asked.post({ id, ...picture });
    }).finally(() => {
      if (waiting.size > 0) return;
      asked.hold(false);
      idle = setTimeout(() => void asked.end(), idleMs).unref();
    });
  }

  return {
    async lookAt(file, at, signal): Promise<FaceLook | undefined> {
      const frame = await readFrame(file, at, signal);
      signal?.throwIfAborted();
      return frame && { size: { width: frame.width, height: frame.height }, faces: await ask(frame) };
    },
    async end() {
      clearTimeout(idle);
      await helper?.end();
    },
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
