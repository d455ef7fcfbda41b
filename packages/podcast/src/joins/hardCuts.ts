import type { Seam } from '@vantora/footage/seams/planSeams.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';

const frame = z.object({ rel: z.string(), frame: z.number(), id: z.string() });
export const hardCut = z.tuple([frame, frame]);
const hardCutsRecord = z.object({ schema: z.literal(1), hard: z.array(hardCut) });

/** Cuts that the person has made hard, by the frames on either side: they stay so when the episode is made anew. */
export const readHardCuts = async (project: Folder): Promise<Seam['cut'][]> =>
  (await readRecord(project, records.hardCuts, hardCutsRecord))?.hard ?? [];

export const isSameCut = (one: Seam['cut'], other: Seam['cut']): boolean =>
  one.every((side, at) => side.rel === other[at]!.rel && side.frame === other[at]!.frame && side.id === other[at]!.id);
