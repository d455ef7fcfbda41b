/*
 * Keeps two small records: how a project's last clean-up ended, and how fast cleaning went on this
 * computer. Reading checks their shape and gives undefined or null where nothing usable is there,
 * so callers need no handling for a damaged rate file.
 */
import type { NoiseState } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { z } from 'zod';
import { readRows } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import type { CleanedEpisode } from './cleanEpisode.ts';

/**
 * `reused` may be absent and then reads as 0.
 */
const cleanRecord = z.object({
  entryId: z.string().nullable(),
  cleaned: z.array(z.string()),
  windows: z.number().int(),
  reused: z.number().int().default(0),
  noiseEntryId: z.string().optional(),
});

/** How the last clean-up ended, while the episode plays its sound. */
export async function readCleanResult(project: Folder): Promise<NoiseState | undefined> {
  const [record, episode] = await Promise.all([readRecord(project, records.noise, cleanRecord), readRows(project)]);
  if (!record || !episode) return undefined;
  const { cleaned, ...result } = record;
  const isPlayed = (path: string) => episode.rows.some(({ src }) => src === path);
  // The length is asked first because `every` is true of an empty list. One clean file that no row
  // plays any more is enough to void the result.
  return cleaned.length && cleaned.every(isPlayed) ? { state: 'done', ...result } : undefined;
}

export async function keepCleanResult(
  project: Folder,
  entryId: string | null,
  { noiseEntryId, ...result }: CleanedEpisode,
): Promise<void> {
  // The schema takes a missing id but not null, so null is left out; written as it is, the whole
  // record would fail to read.
  const step = noiseEntryId === null ? {} : { noiseEntryId };
  await writeJsonInside(project, records.noise, { schema: 1, entryId, ...result, ...step });
}

export const dropCleanResult = (project: Folder) => removeInside(project, records.noise);

const rateRecord = z.object({ schema: z.literal(1), rate: z.number().positive() });

/** Seconds of work for a second of sound, as it last was on this computer. */
export const readNoiseRate = async (file: string): Promise<number | null> =>
  rateRecord.safeParse(await readJsonOr(file, undefined).catch(() => undefined)).data?.rate ?? null;

export const keepNoiseRate = (file: string, rate: number) => writeJson(file, { schema: 1, rate });
