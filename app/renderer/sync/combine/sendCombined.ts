import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { changeSync, syncOf } from '../syncStore.ts';

/** Makes the film that the agent has put together the version that everyone gets. */
export async function sendCombined(project: Folder): Promise<SyncStatus> {
  const { conflicts, latest } = syncOf(project).combining!;
  const status = await desktop.sync.send(project, {
    resolvesConflictSnapshotIds: conflicts,
    ...(latest && { expectedLatestSnapshotId: latest }),
  });
  if (status.at === 'up-to-date') changeSync(project, { combining: null });
  return status;
}
