import type { LookAt } from '@vantora/footage/faces/face.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { access } from 'node:fs/promises';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';
import type { FaceSample, LookAtFaces, SeenFace } from './seenFaces.ts';

const number = z.number();
const face = z.object({ x: number, y: number, w: number, h: number, score: number, embedding: z.array(number) });
const facesRecord = z.object({
  schema: z.literal(1),
  /** Of the recording: the files of another one may have the same names. */
  folder: z.string().optional(),
  /** By file of the recording, then by second of it. */
  files: z.record(z.string(), z.record(z.string(), z.array(face))),
});

async function readFaces(project: Folder) {
  const [known, cameras] = await Promise.all([
    readRecord(project, records.faces, facesRecord),
    readCameraRecord(project),
  ]);
  const folder = cameras?.folder;
  return { folder, files: new Map(Object.entries(known?.folder === folder ? (known?.files ?? {}) : {})) };
}

/** The faces that are known of a recording's files, in order of time. */
export async function facesOf(project: Folder): Promise<(rel: string) => FaceSample[]> {
  const { files } = await readFaces(project);
  return (rel) =>
    Object.entries(files.get(rel) ?? {})
      .map(([t, faces]) => ({ t: Number(t), faces }))
      .toSorted((a, b) => a.t - b.t);
}

/** People are shown as they were filmed rather than not at all: after so many looks that failed there are no more. */
const mostFailures = 5;

/** Looks that were made for one cut serve the next. `pathOf`: the file to read for a file of the recording. */
export async function withFaces<Result>(
  project: Folder,
  {
    lookAt,
    pathOf,
    signal,
  }: { lookAt: LookAt; pathOf: (rel: string) => string | Promise<string>; signal: AbortSignal },
  work: (look: LookAtFaces) => Promise<Result>,
): Promise<Result> {
  const { files, folder } = await readFaces(project);
  let [isNew, failures] = [false, 0];
  const look: LookAtFaces = async (rel, t) => {
    const known = files.get(rel)?.[t];
    if (known) return known;
    const file = await pathOf(rel);
    await access(file).catch((cause: unknown) => {
      throw new Refusal(`The project's copy of ${rel} is gone. Line up the recording again.`, { cause });
    });
    if (failures >= mostFailures) return undefined;
    const seen = await lookAt(file, t, signal).catch((failure: unknown) => {
      signal.throwIfAborted();
      if (++failures === 1) noteError(failure, 'lookAtFaces');
    });
    if (!seen) return undefined;
    const { height, width } = seen.size;
    const faces = seen.faces.map(({ embedding, h, score = 1, w, x, y }): SeenFace => ({
      ...{ x: rounded(x / width), y: rounded(y / height), w: rounded(w / width), h: rounded(h / height) },
      score: rounded(score),
      embedding: embedding.map(rounded),
    }));
    const ofFile = files.get(rel) ?? {};
    ofFile[t] = faces;
    files.set(rel, ofFile);
    isNew = true;
    return faces;
  };
  try {
    return await work(look);
  } finally {
    // One line: these are many numbers that nobody reads.
    const text = () => JSON.stringify({ schema: 1, folder, files: Object.fromEntries(files) });
    if (isNew) await writeInside(project, records.faces, text()).catch((failure) => noteError(failure, 'keepFaces'));
  }
}

const rounded = (value: number) => Math.round(value * 10_000) / 10_000;
