/*
 * Types how a page follows and steers the syncing of a project and reaches what lies in the cloud.
 * Calls on one project name its folder and mostly answer a fresh `SyncStatus`;
 * `sync:statusChanged` carries the folder as well, so that a listener can tell which project the
 * status belongs to. When both sides have changed, the two calls that settle it also take the
 * versions seen. Cloud copies go by `compositionId`, and opening or duplicating one answers a
 * local folder.
 */
import type { CloudOpening, CloudProjects, SyncWorkspace } from '../../sync/cloudProjects.ts';
import type {
  CompareRequest,
  ComparedCopy,
  SavedCopy,
  SeenVersions,
  SendOptions,
  Settled,
  SyncAllowance,
  SyncStatus,
} from '../../sync/syncStatus.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/**
 * Pages listen to `sync:statusChanged` as `onStatus`, by its entry in `otherNames`, not as
 * `onStatusChanged`. `sync:removeFromCloud` leaves `tab` at false, unlike its neighbours here.
 */
export const syncBridge = {
  'sync:status': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:statusChanged': event<{ projectPath: Folder; status: SyncStatus; opening?: CloudOpening }>({ tab: true }),
  'sync:start': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:check': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:get': call<(project: Folder) => SyncStatus & { installed?: boolean }>({ tab: true }),
  'sync:send': call<(project: Folder, options?: SendOptions) => SyncStatus>({ tab: true }),
  'sync:confirmSend': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:cancel': call<(project: Folder) => SyncStatus>({ tab: true }),
  'sync:stop': call<(project: Folder) => SyncStatus>({ tab: true }),

  // Both sides changed
  'sync:fetchForCompare': call<(project: Folder, what: CompareRequest) => ComparedCopy[]>({ tab: true }),
  'sync:handOffCompare': call<(project: Folder, session: string, jobId?: string) => void>({ tab: true }),
  'sync:releaseCompare': call<(project: Folder, session: string) => void>({ tab: true }),
  /** Sends the project over what the cloud has. */
  'sync:keepMine': call<(project: Folder, seen: SeenVersions) => Settled>({ tab: true }),
  /** Puts the cloud's latest version in the project's place. */
  'sync:takeLatest': call<(project: Folder, seen: SeenVersions) => Settled>({ tab: true }),
  /** Makes of the project as it is here one that does not sync. */
  'sync:saveMineAsCopy': call<(project: Folder, conflicts: string[]) => SavedCopy>({ tab: true }),
  'sync:discardConflict': call<(project: Folder, snapshotId: string) => SyncStatus>({ tab: true }),

  // What lies in the cloud
  'sync:workspaces': call<() => SyncWorkspace[]>({ tab: true }),
  'sync:cloudCopies': call<
    () => {
      /**
       * `compositionId` is what `sync:openFromCloud` takes; `projectPath` may be absent, so a
       * caller can't count on a local folder.
       */
      copies: { compositionId: string; title: string; projectPath?: Folder }[];
      allowance: SyncAllowance | null;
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
