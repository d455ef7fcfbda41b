import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const syncBridge = {
  'sync:cancel': call<(project: Folder) => unknown>({ tab: true }),
  'sync:check': call<(project: Folder) => unknown>({ tab: true }),
  'sync:cloudCopies': call<() => { copies: unknown; allowance: unknown; capped: unknown }>({ tab: true }),
  'sync:cloudProjects': call<() => unknown>({ tab: true }),
  'sync:confirmSend': call<(project: Folder) => unknown>({ tab: true }),
  'sync:discardConflict': call<(project: Folder, snapshotId: string) => unknown>({ tab: true }),
  'sync:duplicate': call<
    (project: Folder, details: { version: 'mine' | 'latest'; name: string }) => { projectPath: Folder }
  >({ tab: true }),
  'sync:duplicateFromCloud': call<(compositionId: string, name: string) => { projectPath: Folder }>({ tab: true }),
  'sync:fetchForCompare': call<
    (project: Folder, details: { session: unknown; snapshotIds: unknown; keep?: unknown }) => unknown
  >({ tab: true }),
  'sync:get': call<(project: Folder) => boolean>({ tab: true }),
  'sync:handOffCompare': call<(project: Folder, session: string, jobId?: string) => void>({ tab: true }),
  'sync:keepMine': call<(project: Folder, expectedVersions: unknown) => unknown>({ tab: true }),
  'sync:statusChanged': event<{ projectPath: Folder; status: unknown; opening?: unknown }>({ tab: true }),
  'sync:openFromCloud': call<(compositionId: string) => { projectPath: Folder }>({ tab: true }),
  'sync:releaseCompare': call<(project: Folder, session: string) => void>({ tab: true }),
  'sync:removeFromCloud': call<(compositionId: string) => void>(),
  'sync:saveMineAsCopy': call<(project: Folder) => { copyPath: string; ids: unknown }>({ tab: true }),
  'sync:send': call<
    (
      project: Folder,
      details?: { summary: unknown; resolvesConflictSnapshotIds: unknown; expectedLatestSnapshotId: string },
    ) => unknown
  >({ tab: true }),
  'sync:start': call<(project: Folder) => unknown>({ tab: true }),
  'sync:status': call<(project: Folder) => unknown>({ tab: true }),
  'sync:stop': call<(project: Folder) => unknown>({ tab: true }),
  'sync:takeLatest': call<(project: Folder) => unknown>({ tab: true }),
  'sync:workspaces': call<() => unknown>({ tab: true }),
};
