import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

const took = z.string().transform((words) => words.trim().slice(0, 200));
const picksFile = z.object({ picks: z.array(z.object({ id: z.string().min(1), took: took.catch('') })) });
const allowedFile = z.object({ allowed: z.array(z.string()) });
/** Written by agents. */
export const PICKS_FILE: ProjectPath = 'boards/inspirations.json';
/** Which inspirations the project has been given. */
const ALLOWED_FILE: ProjectPath = '.vantora/inspirations.json';

async function read<Schema extends z.ZodType>(project: Folder, path: string, schema: Schema) {
  const bytes = await unlessMissing(readInside(project, path));
  return bytes && schema.parse(JSON.parse(String(bytes)));
}

/** The inspirations on the project's board, and what was taken from each. */
export async function readInspirationPicks(project: Folder): Promise<{ id: string; took: string }[]> {
  try {
    const { picks = [] } = (await read(project, PICKS_FILE, picksFile)) ?? {};
    const { allowed } = (picks.length > 0 && (await read(project, ALLOWED_FILE, allowedFile))) || {};
    return picks.filter(
      ({ id }, place) => (allowed?.includes(id) ?? true) && picks.findIndex((one) => one.id === id) === place,
    );
  } catch (failure) {
    noteError(failure, 'inspirationPicks');
    return [];
  }
}

/** An agent can take something from these, and from those that came with earlier requests. */
export async function allowPicks(project: Folder, ids: readonly string[]): Promise<void> {
  const { allowed = [] } = (await read(project, ALLOWED_FILE, allowedFile).catch(() => undefined)) ?? {};
  if (ids.some((id) => !allowed.includes(id)))
    await writeJsonInside(project, ALLOWED_FILE, { allowed: [...new Set([...allowed, ...ids])] });
}

/** The record of a run that has come to something keeps what it took; the next one then begins with an empty note. */
export async function settlePicks(job: JobFacts, succeeded: boolean): Promise<void> {
  delete job.picks;
  if (!succeeded) return;
  const picks = (await readInspirationPicks(job.projectPath)).filter(({ took: words }) => words !== '');
  if (picks.length === 0) return;
  job.picks = picks;
  await removeInside(job.projectPath, PICKS_FILE).catch((failure: unknown) => noteError(failure, 'inspirationPicks'));
}
