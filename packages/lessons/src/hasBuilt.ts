import { readJobLog } from '@vantora/runs/jobLog.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';

/** Whether an agent has changed the film since then. A run that cannot tell its files counts. */
export async function hasBuiltSince(project: Folder, since: Epoch): Promise<boolean> {
  const { jobs } = await readJobLog(project);
  return jobs.some(
    ({ changedFiles, endedAt, kind, status }) =>
      kind === 'run' &&
      status === 'done' &&
      Number(endedAt) > since &&
      !(Array.isArray(changedFiles) && changedFiles.length === 0),
  );
}
