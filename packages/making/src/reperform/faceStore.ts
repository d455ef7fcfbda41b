/*
 * Keeps the faces of the cast and of the filmed performer, together with the person's agreement,
 * in one JSON file per job under `folder`. A stored record is reused; without one the faces are
 * read from the photos and the source video, then saved. Every write replaces the whole record.
 */
import { largestOf, type LookAt, normalized } from '@vantora/footage/faces/face.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { join } from 'node:path';
import { z } from 'zod';
import type { SourceStretch } from './joinTakes.ts';
import type { Faces } from './leakTest.ts';
import { secondsOf, type Stretch } from './planFrames.ts';
import { castOf } from './readCast.ts';

const face = z.array(z.number()).min(1).max(4096);
const stored = z.object({ cast: z.array(face).min(1), performer: face, agreed: z.boolean().default(false) });
type Stored = z.infer<typeof stored>;

interface Reading {
  project: Folder;
  references: readonly ProjectPath[];
  source: SourceStretch;
  shots: readonly Stretch[];
  signal: AbortSignal;
}

const readShots = 5;

/** What faces look like stays on this computer: a project is shared and synced. Elsewhere they are read again. */
export function createFaceStore(folder: Folder, lookAt: LookAt) {
  const fileOf = (job: string) => join(folder, `${job}.json`);
  // A file that is missing, damaged or of another shape counts as not known, so `facesOf` reads
  // the faces afresh and `isAgreed` says no.
  const known = async (job: string): Promise<Stored | undefined> =>
    stored.safeParse(await readJsonOr(fileOf(job), undefined).catch(() => undefined)).data;
  const keep = async (job: string, faces: Faces & { agreed?: boolean }) =>
    writeJson(fileOf(job), faces, { mode: 0o600 });

  return {
    keep,

    async facesOf(job: string, { project, references, shots, signal, source }: Reading): Promise<Faces> {
      const before = await known(job);
      if (before) return before;
      const cast = await castOf(project, references, lookAt, signal);
      const seen: number[][] = [];
      for (const { end, start } of shots.slice(0, readShots)) {
        // The middle of the shot is looked at: a shot from 10 to 30 is read at 20.
        const look = await lookAt(source.file, source.start + secondsOf((start + end) / 2), signal);
        const main = largestOf(look?.faces ?? []);
        if (main?.embedding.length) seen.push(main.embedding);
      }
      if (!cast.length || !seen.length)
        throw new Refusal('The faces of this re-performance can no longer be read, so its takes cannot be checked.');
      // Added up number by number over the shots in which a face was seen, then normalized, so
      // that one odd look counts for less. All embeddings must have the same length.
      const performer = normalized(seen[0]!.map((_, at) => seen.reduce((sum, one) => sum + one[at]!, 0)));
      await keep(job, { cast, performer });
      return { cast, performer };
    },

    /** Whether the person has said, on this computer, that they may do that to whoever was filmed. */
    isAgreed: async (job: string): Promise<boolean> => (await known(job))?.agreed === true,
    // Needs a stored record: before `facesOf` or `keep` has written one, nothing is noted. The
    // faces are passed along again because `keep` writes the whole object.
    async agree(job: string): Promise<void> {
      const faces = await known(job);
      if (faces) await keep(job, { ...faces, agreed: true });
    },
  };
}

export type FaceStore = ReturnType<typeof createFaceStore>;
