import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { type FaceLook, largestOf, type LookAlong } from '@vantora/footage/faces/face.ts';
import type { Folder, Seconds, Size, Span } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { blurFaces, type FaceBox } from './blurFaces.ts';
import { sharedHeight } from './findPeople.ts';
import { looksPerSecond } from './headTrack.ts';
import type { SourceStretch } from './joinTakes.ts';

/** Writes the person of a stretch as a video with transparency. */
export type MakeMatte = (file: string, span: Span, output: string, signal: AbortSignal) => Promise<void>;

export interface MotionGuide {
  /** The stretch without its face. */
  motion: string;
  /** Its sound, where it has any. */
  audio?: string;
}

interface GuideParts {
  lookAlong: LookAlong;
  matte?: MakeMatte | undefined;
  folder: Folder;
  signal: AbortSignal;
}

/** What a take follows. `blur`: how much larger than a face the blurred box is; made once for each. */
export async function prepareGuide(
  source: SourceStretch,
  { blur, name }: { name: string; blur: number },
  { folder, lookAlong, matte, signal }: GuideParts,
): Promise<MotionGuide> {
  const [motion, audio] = [join(folder, `${name}-${blur}.mp4`), join(folder, `${name}.m4a`)];
  const span = { start: source.start, end: source.start + source.seconds };
  if (!(await unlessMissing(stat(motion)))) {
    const { video } = await probe(source.file, signal);
    const looks = await lookAlong(source.file, { ...span, rate: looksPerSecond }, signal);
    const boxes = faceBoxes(looks, video!, blur);
    await blurFaces(source, boxes, { output: motion, matte: boxes.length ? await person() : undefined, signal });
  }
  if (!(await unlessMissing(stat(audio)))) await cutSound(source, audio, signal).catch(() => signal.throwIfAborted());
  return { motion, ...((await unlessMissing(stat(audio))) && { audio }) };

  /** Without it the background behind a face is blurred as well. */
  async function person(): Promise<string | undefined> {
    const file = join(folder, `${name}-person.webm`);
    if (!matte || (await unlessMissing(stat(file)))) return matte && file;
    try {
      await replaceWhole(file, (temporary) => matte(source.file, span, temporary, signal));
      return file;
    } catch {
      signal.throwIfAborted();
      return undefined;
    }
  }
}

/** The sound of a stretch alone; fails where it has none. */
export async function cutSound({ file, seconds, start }: SourceStretch, output: string, signal: AbortSignal) {
  const input = fileInput(file, '-ss', start.toFixed(3), '-t', seconds.toFixed(3));
  const coding = ['-vn', '-map', '0:a:0', '-map_metadata', '-1', '-c:a', 'aac', '-b:a', '160k'];
  await replaceWhole(output, (temporary) => runFfmpeg([...input, ...coding, '-f', 'mp4', temporary], { signal }));
}

/** A face is found from the brows to the chin. */
const wholeHead = 1.3;
/** Of a face's height: enough that nobody is known, and still seen which way they look. */
const softness = 0.16;
/** A face that is lost for so long is covered all the same, also at the ends of a stretch. */
const longestGap: Seconds = 1.5;

/** What is blurred of each look. */
export function faceBoxes(looks: readonly FaceLook[], frame: Size, blur: number): FaceBox[] {
  const found = looks.map(({ faces, size }) => {
    const main = largestOf(faces);
    if (!main) return undefined;
    const scale = frame.width / size.width;
    // Somebody who passes in front may be the larger one for a moment.
    const boxes = faces.flatMap(({ h, w, x, y }) => {
      const [width, height] = [w, h].map((side) => side * scale * wholeHead * blur) as [number, number];
      const [left, top] = [(x + w / 2) * scale - width / 2, (y + h / 2) * scale - height / 2];
      return h < main.h * sharedHeight ? [] : [{ left, top, right: left + width, bottom: top + height }];
    });
    return {
      left: Math.min(...boxes.map(({ left }) => left)),
      top: Math.min(...boxes.map(({ top }) => top)),
      right: Math.max(...boxes.map(({ right }) => right)),
      bottom: Math.max(...boxes.map(({ bottom }) => bottom)),
      sigma: Math.max(4, main.h * scale * softness),
    };
  });
  const longest = longestGap * looksPerSecond;
  return found.flatMap((own, at) => {
    const before = found.slice(0, at + 1).findLastIndex(Boolean);
    const after = found.findIndex((one, index) => index >= at && one !== undefined);
    const isGap = (after < 0 ? looks.length : after) - before <= longest;
    const one = own ?? (isGap ? (found[before] ?? found[after]) : undefined);
    const other = own ?? (isGap ? (found[after] ?? one) : undefined);
    if (!one || !other) return [];
    const even = (value: number, most: number) => 2 * Math.floor(Math.min(most, Math.max(0, value)) / 2);
    const [x, y] = [
      even(Math.min(one.left, other.left), frame.width),
      even(Math.min(one.top, other.top), frame.height),
    ];
    const width = even(Math.max(one.right, other.right), frame.width) - x;
    const height = even(Math.max(one.bottom, other.bottom), frame.height) - y;
    const isSeen = width > 0 && height > 0;
    return isSeen ? [{ t: at / looksPerSecond, x, y, width, height, sigma: Math.max(one.sigma, other.sigma) }] : [];
  });
}
