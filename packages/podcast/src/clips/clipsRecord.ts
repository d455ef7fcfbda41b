import type { EpisodeRows, PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { z } from 'zod';
import { clipPagesFolder, records } from '../projectPaths.ts';
import { parseRecord } from '../readRecord.ts';

const span = { start: z.number(), end: z.number() };
/** The step that plans clips, by which the undo of a cut finds it. */
export const PLAN_LABEL = 'Clips planned';

const idPattern = /^clip-(\d+)$/;

/** A clip whose words the cut has lost waits here: another cut may have them again. */
export type KeptClip = PodcastClip & {
  out?: true | undefined;
  /** Its own captions, where it does not have the episode's. */
  captions?: CaptionPick;
  /** Of its page as it was made: one that somebody has worked on since stays when the episode is cut anew. */
  made?: string | undefined;
};

/** As a page picks them; null: none. Without a pick they are the episode's. */
export type CaptionPick = Record<string, unknown> | null | undefined;

const clip = z.object({
  ...span,
  id: z.string().regex(idPattern),
  file: z.string(),
  page: z.literal(false).optional(),
  reason: z.string(),
  title: z.string(),
  hook: z.string(),
  score: z.number(),
  source: z.object(span),
  profane: z.literal(true).optional(),
  pinned: z.literal(true).optional(),
  edited: z.literal(true).optional(),
  titleStyle: z.string().optional(),
  description: z.string().optional(),
  out: z.literal(true).optional(),
  captions: z.record(z.string(), z.unknown()).nullable().optional(),
  made: z.string().optional(),
});
const clipsRecord = z.object({
  schema: z.literal(1),
  clips: z.array(clip),
  /** The highest number that an id ever had. */
  used: z.number().int().default(0),
  /** The cut that the times are of. */
  cut: z.string(),
});

export interface ClipsRecord {
  clips: KeptClip[];
  used: number;
  cut: string;
}

export const cutKey = ({ keep }: Pick<EpisodeRows, 'keep'>): string => contentHash(JSON.stringify(keep)).slice(0, 16);

export async function readClips(project: Folder): Promise<ClipsRecord | undefined> {
  const text = await unlessMissing(readInside(project, records.clips));
  const known = text && parseRecord(text.toString('utf8'), clipsRecord);
  // As an empty list it would be written over.
  if (text && !known) throw new Refusal(`${records.clips} cannot be read. Undo its last change in the history first.`);
  return known as ClipsRecord | undefined;
}

export const clipsText = ({ clips, cut, used }: ClipsRecord): string =>
  `${JSON.stringify({ schema: 1, cut, used, clips: clips.toSorted((a, b) => a.start - b.start) }, null, 1)}\n`;

const numberOf = (id: string) => Number(idPattern.exec(id)?.[1] ?? 0);

/** Above every number that is or was in use, here and in versions of the project. */
export function nextIds(
  { clips, used }: Pick<ClipsRecord, 'clips' | 'used'>,
  versioned: readonly string[],
): () => string {
  let last = Math.max(used, 0, ...clips.map(({ id }) => numberOf(id)), ...versioned.map(numberOf));
  return () => `clip-${(last += 1)}`;
}

export const highestOf = (ids: readonly string[]): number => Math.max(0, ...ids.map(numberOf));

export const clipPageOf = (id: string): string => `${clipPagesFolder}/${id}.html`;
