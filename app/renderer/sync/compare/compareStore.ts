/*
 * Holds which comparison is open, with null for none; opening copies the needed parts of a status
 * into it, and closing clears it.
 */
import type { ChangeSummary, SnapshotSummary, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** What the compare page was opened with: the cloud may move on while somebody looks. */
export interface Compared {
  project: Folder;
  latest: SnapshotSummary | null;
  changes: ChangeSummary | null;
  conflicts: string[];
}

export const useCompare = create<{ shown: Compared | null }>(() => ({ shown: null }));

export const closeCompare = (): void => useCompare.setState({ shown: null });

export function openCompare(project: Folder, status: Extract<SyncStatus, { at: 'both-changed' | 'update-available' }>) {
  // Only a status where both sides changed has changes and conflicts; an update alone gives null
  // and an empty list.
  const isBoth = status.at === 'both-changed';
  const { latest } = status;
  const shown = {
    project,
    latest,
    changes: isBoth ? status.changes : null,
    conflicts: isBoth ? status.conflictSnapshotIds : [],
  };
  useCompare.setState({ shown });
}
