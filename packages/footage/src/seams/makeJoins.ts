/*
 * Turns planned seams into video files in the project, one after another. For each, the frames on
 * both sides are read, the engine makes those between, they are encoded, and gateSeam judges
 * whether the result may be shown. The seam's key names the file, so one that is already there
 * goes straight to the gate. A seam that fails is listed with the step that failed, and the rest
 * go on.
 */
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { LookAt } from '../faces/face.ts';
import { encodeFrames, readFrameRgb } from './frames.ts';
import { gateSeam, usualTravel, type Verdict } from './gateSeam.ts';
import type { JoinEngine } from './joinEngine.ts';
import type { Seam } from './planSeams.ts';

/** Where blends lie in a project; films name them, so they are no hidden files. */
export const JOINS_FOLDER: ProjectPath = 'joins';

type FailureClass = 'decode_failed' | 'engine_exit' | 'engine_output' | 'encode_failed' | 'other';

export interface JoinsMade {
  made: { seam: Seam; file: ProjectPath }[];
  failed: { seam: Seam; why: string; failure: FailureClass }[];
}

interface JoinOptions extends Size {
  engine: JoinEngine;
  lookAt: LookAt | undefined;
  /** The file to read the frames from: the working copy of a camera's. */
  where: (rel: ProjectPath) => Promise<string>;
  /** How far a face may travel from one side of a cut to the other, in widths of it. */
  farthest?: number;
  signal?: AbortSignal;
  onProgress?: (progress: { step: 'joins'; done: number; total: number; label: 'blends' }) => void;
}

class SeamFailure extends Error {
  failure: FailureClass;

  constructor(failure: FailureClass, cause: unknown) {
    super(cause instanceof Error ? cause.message : String(cause), { cause });
    this.failure = failure;
  }
}

/** Makes the blends one after another; what was made before is taken as it is. Stopping leaves those that are whole. */
export async function makeJoins(project: Folder, seams: readonly Seam[], options: JoinOptions): Promise<JoinsMade> {
  const folder = await mkdirInside(project, JOINS_FOLDER);
  // Clears what a broken-off run left half written; makeSeam looks only for names made from a key
  // and would not use it.
  for (const name of await readdir(folder))
    if (isTemporaryName(name) || name.endsWith('.tmp')) await rm(join(folder, name), { force: true });
  const answer: JoinsMade = { made: [], failed: [] };
  for (const [at, seam] of seams.entries()) {
    // Seams not reached are neither made nor failed, so the caller has to look at the signal to
    // know that the answer is cut short.
    if (options.signal?.aborted) break;
    try {
      const { hard, why } = await makeSeam(project, seam, options);
      // A refused file stays in the folder, so that the next run need not make it again to refuse
      // it.
      if (hard) answer.failed.push({ seam, why: why ?? 'moves', failure: 'other' });
      else answer.made.push({ seam, file: `${JOINS_FOLDER}/${seam.key}.mp4` });
    } catch (failure) {
      if (options.signal?.aborted) break;
      const known = failure instanceof SeamFailure ? failure : new SeamFailure('other', failure);
      answer.failed.push({ seam, why: known.message, failure: known.failure });
    }
    options.onProgress?.({ step: 'joins', done: at + 1, total: seams.length, label: 'blends' });
  }
  return answer;
}

async function makeSeam(project: Folder, seam: Seam, options: JoinOptions): Promise<Verdict> {
  const file = await insideProject(project, `${JOINS_FOLDER}/${seam.key}.mp4`);
  // An empty file counts as missing and is made again.
  const isThere = await stat(file).then(
    (facts) => facts.isFile() && facts.size > 0,
    () => false,
  );
  if (!isThere) await blendSeam(seam, file, options);
  const { farthest = usualTravel, lookAt, signal } = options;
  // `fresh` keeps gateSeam from taking a verdict that was recorded for an earlier file of this
  // name.
  return gateSeam(file, seam, { lookAt, farthest, fresh: !isThere, signal });
}

async function blendSeam(seam: Seam, target: string, { engine, height, signal, where, width }: JoinOptions) {
  // Names the step that failed, but throws a stop on as it is, so that it does not pass for a
  // failure of that step.
  const classed = (failure: FailureClass) => (cause: unknown) => {
    signal?.throwIfAborted();
    throw new SeamFailure(failure, cause);
  };
  const read = async (end: Seam['a']) =>
    readFrameRgb(await where(end.rel), end, { width, height, crop: seam.crop, signal });
  const [a, b] = await Promise.all([read(seam.a), read(seam.b)]).catch(classed('decode_failed'));
  const count = seam.frames;
  const frames = await engine.between({ a, b, width, height, count }, signal).catch(classed('engine_exit'));
  // The page takes the blend's duration from `seam.frames`, so a shorter file would run out too
  // early. Checking before the encoding leaves no such file under the key.
  if (frames.length !== count)
    throw new SeamFailure('engine_output', `engine gave ${frames.length} of ${count} frames`);
  await encodeFrames(frames, target, { width, height, fps: seam.fps, signal }).catch(classed('encode_failed'));
}
