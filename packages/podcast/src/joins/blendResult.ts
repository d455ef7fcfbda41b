import type { BlendState } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';

const blendRecord = z.object({
  state: z.literal('done'),
  entryId: z.string().nullable(),
  blended: z.number().int(),
  hardSame: z.number().int(),
  hardMoved: z.number().int().optional(),
  joinNote: z.string().optional(),
  again: z.literal(true).optional(),
});

/** How the blending of the episode ended, also before the app was last closed. */
export const readBlendResult = (project: Folder): Promise<BlendState | undefined> =>
  readRecord(project, records.blend, blendRecord);

export const keepBlendResult = (project: Folder, result: Extract<BlendState, { state: 'done' }>) =>
  writeJsonInside(project, records.blend, { schema: 1, ...result });

export const dropBlendResult = (project: Folder) => removeInside(project, records.blend);
