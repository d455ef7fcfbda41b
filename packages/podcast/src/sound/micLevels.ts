/*
 * Measures the levels of a recording's microphones and picks for each a passage where it is heard
 * alone. Results are kept in one record of the project, under the joined names of the files, and
 * hold as long as sizes and modification times are the same. Keeping them is optional: if the
 * write fails, the caller still gets what was measured.
 */
import type { SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { mixEnergies } from '@vantora/words/sound/energies.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { hopSeconds, soloPassage } from './soloPassage.ts';

const recording = z.object({
  files: z.array(z.object({ rel: z.string(), size: z.number(), mtimeMs: z.number() })),
  /** For each file, in decibels. */
  db: z.array(z.array(z.number())),
  solo: z.array(z.object({ start: z.number(), own: z.number(), others: z.number().nullable() }).nullable()),
});
/**
 * Entries stay unknown here and are parsed one by one on use, so one of another shape costs only
 * its own measurement, not that of all recordings.
 */
const levelsFile = z.object({
  schema: z.literal(1),
  hopS: z.literal(hopSeconds),
  recordings: z.record(z.string(), z.unknown()),
});

export type MicLevels = Pick<z.infer<typeof recording>, 'db' | 'solo'>;

const sampleRate = 16_000;
/**
 * Takes a natural logarithm of energy, not the energy itself: -4.6 becomes about -20 dB.
 */
export const decibels = (energy: number) => (energy * 10) / Math.LN10;

interface Asked {
  project: Folder;
  rels: readonly SessionPath[];
  pathOf: (rel: SessionPath) => string;
  signal?: AbortSignal;
}

/** How loud each microphone of one recording is, ten times a second. Measured once for each state of the files. */
export async function micLevels({ pathOf, project, rels, signal }: Asked): Promise<MicLevels> {
  const files = await Promise.all(
    rels.map(async (rel) => {
      const { mtimeMs, size } = await stat(pathOf(rel));
      // The keys stand in the order of the schema, because the two states are compared as JSON
      // text below. Another order would make each comparison fail.
      return { rel, size, mtimeMs };
    }),
  );
  const key = rels.join('|');
  const read = async () => (await readRecord(project, records.levels, levelsFile))?.recordings ?? {};
  const known = recording.safeParse((await read())[key]).data;
  // A kept entry must have one list and one passage, or null, for each file asked for.
  const isWhole = known?.db.length === rels.length && known.solo.length === rels.length;
  if (isWhole && JSON.stringify(known.files) === JSON.stringify(files)) return known;

  const measured = await Promise.all(
    rels.map((rel) => mixEnergies([pathOf(rel)], [sampleRate * hopSeconds], { sr: sampleRate, signal })),
  );
  // Tenths of a decibel are kept, which makes the record smaller; the solo passages are sought in
  // these rounded values too.
  const db = measured.map(({ energies: [levels] }) =>
    Array.from(levels!, (energy) => Math.round(decibels(energy) * 10) / 10),
  );
  const entry = { files, db, solo: db.map((_, track) => soloPassage(db, track)) };
  // The record is read again under the lock, so that entries which other calls added during the
  // measurement are not overwritten.
  await withFileLock(join(project, records.levels), async () =>
    writeJsonInside(project, records.levels, {
      ...{ schema: 1, hopS: hopSeconds },
      recordings: { ...(await read()), [key]: entry },
    }),
  ).catch(() => undefined); // the next call measures again
  return entry;
}
