/*
 * Remembers how the last blending ended, together with a hash of the picture it was made for.
 * Reading compares that hash with the episode as it is now, so a result disappears by itself once
 * the cut is another one, and nobody has to delete it for that. The hash leaves blends out, so it
 * is the same before and after they are laid.
 */
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { BlendState } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { episodeRows } from '../episode/episodeShapes.ts';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord, readRecord } from '../readRecord.ts';

/**
 * Checked on every read, since the record outlives the app that wrote it.
 */
const blendRecord = z.object({
  state: z.literal('done'),
  entryId: z.string().nullable(),
  blended: z.number().int(),
  hardSame: z.number().int(),
  hardMoved: z.number().int().optional(),
  joinNote: z.string().optional(),
  failure: z.string().optional(),
  again: z.literal(true).optional(),
  /** Of the cut that was blended. */
  cut: z.string(),
});

/** What blends are made for. Captions and clips may change meanwhile. */
export const pictureOf = ({ keep, rows }: Pick<EpisodeRows, 'keep' | 'rows'>): string =>
  JSON.stringify([keep, rows.filter(({ join: key, kind, portrait }) => kind === 'video' && !portrait && !key)]);

/**
 * Runs on the text of the episode record through `readOnce`; a text that is no valid episode gives
 * no cut, and then no result is reported.
 */
function readCut(text: string) {
  const episode = parseRecord(text, episodeRows);
  return episode && { cut: contentHash(pictureOf(episode)), isBlended: episode.rows.some(({ join: key }) => key) };
}
const cutNow = (project: Folder) => readOnce(project, records.episode, readCut);

/** How the blending of the episode ended, also before the app was last closed; nothing once another cut is there. */
export async function readBlendResult(project: Folder): Promise<BlendState | undefined> {
  const [record, now] = await Promise.all([readRecord(project, records.blend, blendRecord), cutNow(project)]);
  // The hash alone would not notice that all blends were taken out again, as it ignores them. A
  // result that claims blends therefore also needs at least one blend row in the episode.
  if (!record || record.cut !== now?.cut || (record.blended > 0 && !now.isBlended)) return undefined;
  const { cut: _, ...result } = record;
  return result;
}

export async function keepBlendResult(project: Folder, result: Extract<BlendState, { state: 'done' }>): Promise<void> {
  // The hash is of the episode on disk at this moment, so this has to be called while the blended
  // cut is still the current one.
  const { cut } = (await cutNow(project)) ?? {};
  await writeJsonInside(project, records.blend, { schema: 1, ...result, cut });
}

export const dropBlendResult = (project: Folder) => removeInside(project, records.blend);
