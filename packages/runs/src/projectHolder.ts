import { isOwnPreview } from '@vantora/projects/previewProcesses.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ProjectHistories } from '@vantora/studio-server/history/projectHistories.ts';
import { describeProcess } from '@vantora/system/process/describeProcess.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { basename } from 'node:path';

/** A process that took the number later than the lock was made is another one. */
const startSlackMs = 2000;

/** The other program that has the project's history open, and whether it may be closed. */
export async function findHolder({ ownerOf }: Pick<ProjectHistories, 'ownerOf'>, project: Folder) {
  const owner = await ownerOf(project);
  if (!owner || owner.pid === process.pid) return undefined;
  const row = (await listProcesses()).find(
    ({ pid, startedAt }) => pid === owner.pid && startedAt <= owner.lockedAt + startSlackMs,
  );
  if (!row) return undefined;
  const facts = await describeProcess(row);
  const closable = isOwnPreview(facts);
  const other = owner.url
    ? `another Vantora (${URL.canParse(owner.url) ? new URL(owner.url).host : owner.pid})`
    : basename(facts?.program ?? 'another program');
  return { ...owner, name: closable ? 'vantora preview' : other, closable };
}
