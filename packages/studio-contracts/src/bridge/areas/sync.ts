import type { CloudOpening, CloudProjects } from '../../sync/cloudProjects.ts';
import type { ComparedCopy, SyncStatus } from '../../sync/syncStatus.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

interface Allowance {
  used: number;
  limit: number | null;
}

/** "stopped": the cloud moved on meanwhile, and nothing was done. */
type Settled = { at: 'done' | 'stopped'; status: SyncStatus };

export const syncBridge = {
  'sync:status': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:statusChanged': event<{ projectPath: Folder; status: SyncStatus; opening?: CloudOpening }>({ tab: true }),
  'sync:start': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:check': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:get': call<(project: Folder) => SyncStatus & { installed?: boolean }>({ tab: true }),
  'sync:send': call<
    (
      project: Folder,
      options?: { summary?: string; resolvesConflictSnapshotIds?: string[]; expectedLatestSnapshotId?: string },
    ) => SyncStatus
  >({ tab: true }),
  'sync:confirmSend': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:cancel': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:stop': call<(project: Folder) => SyncStatus>({ tab: true }),

  // Both sides changed
  'sync:fetchForCompare': call<
    (project: Folder, what: { session: string; snapshotIds: string[]; keep?: string[] }) => ComparedCopy[]
  >({ tab: true }),
  'sync:handOffCompare': call<(project: Folder, session: string, jobId?: string) => void>({ tab: true }),
  'sync:releaseCompare': call<(project: Folder, session: string) => void>({ tab: true }),
  'sync:keepMine': call<(project: Folder, expected: { snapshotIds: string[] }) => Settled>({ tab: true }),
  'sync:takeLatest': call<(project: Folder) => Settled>({ tab: true }),
  'sync:saveMineAsCopy': call<(project: Folder) => { copyPath: Folder; ids: string[] }>({ tab: true }),
  'sync:discardConflict': call<(project: Folder, snapshotId: string) => SyncStatus>({ tab: true }),

  // What lies in the cloud
  'sync:workspaces': call<
    () => {
      id: string;
      name: string;
      kind: 'personal' | 'team';
      signedIn: boolean;
      refused?: string;
      allowance: Allowance | null;
    }[]
  >({ tab: true }),
  'sync:cloudCopies': call<
    () => {
      copies: { compositionId: string; title: string; projectPath?: Folder }[];
      allowance: Allowance | null;
      capped: boolean;
    }
  >({ tab: true }),
  'sync:cloudProjects': call<() => CloudProjects>({ tab: true }),
  'sync:openFromCloud': call<(compositionId: string) => { projectPath: Folder }>({ tab: true }),
  'sync:duplicate': call<
    (project: Folder, copy: { version: 'mine' | 'latest'; name: string }) => { projectPath: Folder }
  >({ tab: true }),
  'sync:duplicateFromCloud': call<(compositionId: string, name: string) => { projectPath: Folder }>({ tab: true }),
  'sync:removeFromCloud': call<(compositionId: string) => void>(),
};
