import type { ProjectSync } from '@vantora/studio-contracts/sync/projectSync.ts';
import type { SyncOff, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { signInFor } from '../account/signInFor.ts';
import { openSyncPanel } from './syncPanelStore.ts';
import { actOnSync, syncOf } from './syncStore.ts';

/** A fresh start may find these mended. */
const mendable: readonly SyncOff['reason'][] = ['signed-out', 'limit-reached', 'too-big'];

/** Whether a project that stood so may be sent without another word of the person. */
function mayStart(status: SyncStatus): boolean {
  if (status.at === 'off') return mendable.includes(status.reason);
  return ['not-synced', 'up-to-date', 'changes-to-send', 'checking', 'offline', 'failed'].includes(status.at);
}

/** Sends a project to the cloud, where it first gets a copy if it has none. */
export async function syncNow(
  project: Folder,
  { reportsConflict }: { reportsConflict: boolean },
): ReturnType<ProjectSync['send']> {
  const known = syncOf(project).status;
  const status =
    !known || mayStart(known) ? (await signInFor('sync your film')) && (await actOnSync(project, send)) : known;
  if (status && status.at === 'up-to-date') return 'synced';
  if (status && status.at === 'hidden') return 'not-offered';
  if (status && status.at === 'both-changed' && reportsConflict) return 'conflict';
  openSyncPanel(project);
  return 'opened';

  async function send() {
    // For one that syncs already this only looks at the cloud.
    const begun = await desktop.sync.start(project);
    return begun.at === 'changes-to-send' ? desktop.sync.send(project) : begun;
  }
}
