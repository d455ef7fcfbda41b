/*
 * Keeps a marker in the project while it follows the edit-footage workflow; a podcast has none, so
 * going back to one means removing it.
 */
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';

/**
 * markWorkflow also writes `schema`, which a plain zod object lets pass and strips.
 */
const marker = z.object({ workflow: z.literal('edit-footage') });

/** Empty for a podcast. */
export const readWorkflow = async (project: Folder): Promise<Pick<PodcastStatus, 'workflow'>> =>
  (await readRecord(project, records.workflow, marker)) ?? {};

export async function markWorkflow(project: Folder, workflow: PodcastStatus['workflow']): Promise<void> {
  if (workflow) await writeJsonInside(project, records.workflow, { schema: 1, workflow });
  else await removeInside(project, records.workflow);
}
