import type { LookAt } from '@vantora/footage/faces/face.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import type { FaceSample, LookAtFaces, SeenFace } from './seenFaces.ts';

const number = z.number();
const face = z.object({ x: number, y: number, w: number, h: number, score: number, embedding: z.array(number) });
const facesRecord = z.object({
  schema: z.literal(1),
  /** By file of the recording, then by second of it. */
  files: z.record(z.string(), z.record(z.string(), z.array(face))),
});

const readFaces = async (project: Folder) =>
  new Map(Object.entries((await readRecord(project, records.faces, facesRecord))?.files ?? {}));

/** The faces that are known of a recording's files, in order of time. */
export async function facesOf(project: Folder): Promise<(rel: string) => FaceSample[]> {
  const files = await readFaces(project);
  return (rel) =>
    Object.entries(files.get(rel) ?? {})
      .map(([t, faces]) => ({ t: Number(t), faces }))
      .toSorted((a, b) => a.t - b.t);
}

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
  const files = await readFaces(project);
  let isNew = false;
  const look: LookAtFaces = async (rel, t) => {
    const known = files.get(rel)?.[t];
    if (known) return known;
    const seen = await lookAt(await pathOf(rel), t, signal);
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
    const text = () => JSON.stringify({ schema: 1, files: Object.fromEntries(files) });
    if (isNew) await writeInside(project, records.faces, text()).catch((failure) => noteError(failure, 'keepFaces'));
  }
}

const rounded = (value: number) => Math.round(value * 10_000) / 10_000;
