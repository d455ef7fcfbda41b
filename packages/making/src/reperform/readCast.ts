/*
 * Collects pictures of one person and turns the main face of each into an embedding, then checks
 * that the faces agree. The pictures are the given photos or, if there is a clip, frames cut from
 * it and imported first, because `castOf` reads project paths. What the person can mend comes back
 * as an `answer` to show them, while a failed import is thrown as a `Refusal`. The temporary
 * folder for the frames is removed whatever happens.
 */
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import {
  type Face,
  type FaceLook,
  largestOf,
  type LookAt,
  samePerson,
  similarity,
} from '@vantora/footage/faces/face.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, posix } from 'node:path';

interface CastParts {
  lookAt: LookAt;
  /**
   * Must be done with `file` once it resolves, since `faceFrames` then deletes the folder that
   * holds it.
   */
  importFile: (file: string, name: string) => Promise<ProjectPath>;
  signal: AbortSignal;
}

/** Frames of one clip come to more; photos of two people, or of one in two decades, to less. */
const leastAgreement = samePerson;

/** What the new person looks like, in pictures that agree on it. */
export async function readCast(
  project: Folder,
  { clip, photos }: { clip: ProjectPath | undefined; photos: readonly ProjectPath[] },
  parts: CastParts,
): Promise<{ references: ProjectPath[]; cast: number[][] } | { answer: string }> {
  // A clip takes precedence: photos given along with it are not looked at.
  const references = clip === undefined ? [...photos] : await faceFrames(project, clip, parts);
  const cast = await castOf(project, references, parts.lookAt, parts.signal);
  // Has to come before the agreement, which is 1 for an empty list and would let it pass.
  if (!cast.length)
    return {
      answer:
        clip === undefined
          ? "No face was found in the person's photos; use clear, front-on photos of their face."
          : `No front-on face big enough was found in ${clip}; use a closer clip looking at the camera.`,
    };
  const agreement = agreementOf(cast);
  if (agreement < leastAgreement)
    return {
      answer: `The person's photos don't agree as one face (${agreement.toFixed(2)}; frames of one clip agree about 0.95), so every take would blend them differently and the face would change shape at each join. Ask the person for a few seconds of video of themselves looking at the camera, or their Zentrik avatar's video, add it to the project and name it as face_clip instead of references. Nothing was paid for.`,
    };
  // `cast` can be shorter than `references`, as pictures without a face are skipped, so the two
  // must not be paired by index.
  return { references, cast };
}

/** The main face of each picture that shows one. */
export async function castOf(
  project: Folder,
  references: readonly ProjectPath[],
  lookAt: LookAt,
  signal: AbortSignal,
): Promise<number[][]> {
  const cast: number[][] = [];
  for (const path of references) {
    const face = largestOf((await lookAt(await insideProject(project, path), 0, signal))?.faces ?? []);
    if (face?.embedding.length) cast.push(face.embedding);
  }
  return cast;
}

/** How alike the two are that are least alike. */
function agreementOf(cast: readonly number[][]): number {
  // Pairs at 0.9, 0.8 and 0.4 give 0.4, so one outsider is enough to turn the set down. A single
  // face has no pair and gives 1.
  return Math.min(1, ...cast.flatMap((one, at) => cast.slice(at + 1).map((other) => similarity(one, other))));
}

const stretches = 4;
const looksInEach = 3;
/** Of the frame's height. */
const leastHeight = 0.15;

/** A large face that is wholly in the picture. */
function scoreOf({ size }: FaceLook, { h, w, x, y }: Face): number {
  // In a picture 360 high, a face below 54 is too small; -1 keeps it from being chosen.
  if (h < leastHeight * size.height) return -1;
  const isWhole = x >= 0 && y >= 0 && x + w <= size.width && y + h <= size.height;
  // A cut-off face counts half: one 200 high of 360 scores 0.28 and loses to a whole one of 110
  // with 0.31.
  return (isWhole ? 1 : 0.5) * (h / size.height);
}

/** The best frame of each quarter of a clip, as pictures of the project. */
async function faceFrames(project: Folder, clip: ProjectPath, { importFile, lookAt, signal }: CastParts) {
  const file = await insideProject(project, clip);
  const { seconds, video } = await probe(file, signal);
  const length = video?.seconds ?? seconds ?? 0;
  const looks = await toneMap(file, video);
  const folder = await mkdtemp(join(tmpdir(), 'vna-face-'));
  const frames: ProjectPath[] = [];
  try {
    for (let stretch = 0; stretch < stretches; stretch++) {
      let best: { at: Seconds; score: number } | undefined;
      for (let sample = 0; sample < looksInEach; sample++) {
        // The middle of each twelfth: a clip of 12 s is looked at from 0.5 s to 11.5 s, so neither
        // its very start nor its end is used.
        const at = (length * (stretch * looksInEach + sample + 0.5)) / (stretches * looksInEach);
        const look = await lookAt(file, at, signal);
        const face = look?.faces.reduce<Face | undefined>(
          (one, other) => (one && one.h >= other.h ? one : other),
          undefined,
        );
        const score = look && face ? scoreOf(look, face) : -1;
        if (score >= 0 && score > (best?.score ?? -1)) best = { at, score };
      }
      // A quarter without a fitting face adds no picture. If none has one, the empty list leads to
      // the answer in `readCast`.
      if (!best) continue;
      const name = `${posix.parse(clip).name} face ${frames.length + 1}.jpg`;
      const picture = join(folder, name);
      await runFfmpeg(
        [
          ...fileInput(file, '-ss', best.at.toFixed(3)),
          ...[
            '-an',
            '-frames:v',
            '1',
            ...(looks.length ? ['-vf', looks.join()] : []),
            '-q:v',
            '2',
            '-f',
            'mjpeg',
            picture,
          ],
        ],
        { signal },
      );
      frames.push(
        await importFile(picture, name).catch((cause: unknown) => {
          // A stop by the caller is passed on as such, not reported as a file that could not be
          // added.
          signal.throwIfAborted();
          throw new Refusal(`${name} could not be added to the project`, { cause });
        }),
      );
    }
    return frames;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
