import { pointBefore } from '@vantora/studio-server/history/steps.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { StudioService } from '../../studio/studioService.ts';

/** The project as it was before a step and the others of its turn, in a folder that goes with the work. */
export async function asBefore<Result>(
  { histories }: Pick<StudioService, 'histories'>,
  project: Folder,
  id: string,
  work: (folder: Folder) => Promise<Result>,
): Promise<Result | undefined> {
  const history = await histories.historyOrNone(project);
  const steps = history?.list() ?? [];
  const turn = steps.find((step) => step.id === id)?.turn;
  const first = steps.find((step) => step.id === id || (turn !== undefined && step.turn === turn));
  if (!history || !first) return undefined;
  const folder = await mkdtemp(join(tmpdir(), 'vna-before-'));
  try {
    await history.writeOut(pointBefore({ steps }, first.id), folder);
    return await work(folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
