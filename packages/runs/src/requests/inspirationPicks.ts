import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

const took = z.string().transform((words) => words.trim().slice(0, 200));
const picksFile = z.object({ picks: z.array(z.object({ id: z.string().min(1), took: took.catch('') })) });
const allowedFile = z.object({ allowed: z.array(z.string()) });

async function read<Schema extends z.ZodType>(project: Folder, path: string, schema: Schema) {
  const bytes = await unlessMissing(readInside(project, path));
  return bytes && schema.parse(JSON.parse(String(bytes)));
}

/** The inspirations on the project's board, and what was taken from each. */
export async function readInspirationPicks(project: Folder): Promise<{ id: string; took: string }[]> {
  try {
    const { picks = [] } = (await read(project, 'boards/inspirations.json', picksFile)) ?? {};
    const { allowed } = (picks.length > 0 && (await read(project, '.vantora/inspirations.json', allowedFile))) || {};
    return picks.filter(
      ({ id }, place) => (allowed?.includes(id) ?? true) && picks.findIndex((one) => one.id === id) === place,
    );
  } catch (failure) {
    noteError(failure, 'inspirationPicks');
    return [];
  }
}
