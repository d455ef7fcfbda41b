import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const projectsBridge = {
  'projects:chooseFiles': call<(details: { folders?: unknown; video?: unknown; recording?: unknown }) => unknown>(),
  'projects:chooseFolder': call<(details?: { session: unknown }) => unknown>(),
  'projects:chooseSaveFolder': call<() => unknown>(),
  'projects:clearStorage': call<(kindId: string) => unknown>({ tab: true }),
  'projects:confirmFound': call<(list: string[]) => unknown>(),
  'projects:create': call<
    (name: string, details?: { named: unknown; media: unknown; convertFrom: unknown; inspirations: unknown }) => unknown
  >({ tab: true }),
  'projects:createFromMedia': call<(mediaHandedIn: unknown) => unknown>({ tab: true }),
  'projects:dismissHangNotice': call<() => void>({ tab: true }),
  'projects:duplicate': call<(project: Folder) => unknown>({ tab: true }),
  'projects:facts': call<
    (project: Folder) => {
      place: unknown;
      cloud?: unknown;
      bytes: unknown;
      files: unknown;
      capped?: unknown;
      editedAt?: unknown;
      createdAt?: unknown;
    }
  >({ tab: true }),
  'projects:folder': call<
    () => { path: string; count: unknown; state: unknown; freeBytes: unknown; overridden: unknown; left: unknown }
  >({ tab: true }),
  'projects:foundPoster': call<(folder: string) => unknown>({ tab: true }),
  'projects:hangRecovery': call<() => { projects: unknown; notice: unknown }>({ tab: true }),
  'projects:importFolder': call<(folder: string, only?: string) => unknown>({ tab: true }),
  'projects:importFolders': call<(list: string[]) => unknown>({ tab: true }),
  'projects:list': call<() => unknown>({ tab: true }),
  'projects:movePause': call<() => void>({ tab: true }),
  'projects:moveStart': call<(list: string[]) => void>({ tab: true }),
  'projects:moveStatus': call<
    () => {
      phase: unknown;
      destination: unknown;
      total: unknown;
      moved: unknown;
      skipped: unknown;
      leftovers: unknown;
      problem: unknown;
    }
  >({ tab: true }),
  'projects:moveToTeam': call<(project: Folder, workspaceId: string) => void>({ tab: true }),
  'projects:changed': event<{ path: string }>({ tab: true }),
  'projects:found': event<unknown>({ tab: true }),
  'projects:freed': event<{ path: string }>({ tab: true }),
  'projects:importProgress': event<unknown>({ tab: true }),
  'projects:moveProgress': event<unknown>({ tab: true }),
  'projects:named': event<{ path: string; name: string }>({ tab: true }),
  'projects:renamed': event<{ from: unknown; project: unknown }>({ tab: true }),
  'projects:open': call<
    (project: Folder) => { id: string; path: string; name: string; movedUp?: unknown; sealed: unknown }
  >({ tab: true }),
  'projects:openRoot': call<() => void>(),
  'projects:organize': call<(project: Folder, twoValuesPinned: unknown) => void>({ tab: true }),
  'projects:otherWorkspaces': call<() => unknown>({ tab: true }),
  'projects:pathKind': call<(project: Folder, options: unknown) => { kind: unknown; path: string }>({ tab: true }),
  'projects:pathOfId': call<(id: string) => unknown>({ tab: true }),
  'projects:picture': call<(project: Folder) => unknown>({ tab: true }),
  'projects:relink': call<(project: Folder, newFolder: string) => unknown>({ tab: true }),
  'projects:remove': call<(project: Folder) => void>({ tab: true }),
  'projects:rename': call<(project: Folder, name: string) => unknown>({ tab: true }),
  'projects:reveal': call<(project: Folder) => void>(),
  'projects:root': call<() => { home: unknown }>({ tab: true }),
  'projects:search': call<(details: { quick: unknown; rewalk: unknown }) => unknown>({ tab: true }),
  'projects:searchPersonal': call<() => unknown>({ tab: true }),
  'projects:setSaveFolder': call<(folderJustChosen: unknown) => void>(),
  'projects:sizes': call<(list: string[]) => unknown>({ tab: true }),
  'projects:snooze': call<(project: Folder, untilOrNull: unknown) => void>({ tab: true }),
  'projects:storageUsage': call<(again?: boolean) => { kinds: unknown; checkedAt: unknown }>({ tab: true }),
  'projects:takeMoved': call<() => unknown>({ tab: true }),
  'projects:teamMoveOffer': call<(project: Folder) => unknown>({ tab: true }),
  'projects:trash': call<(list: string[], refused?: string) => { trashed: unknown; failed: unknown }>(),
  'projects:undoImport': call<(list: string[]) => unknown>({ tab: true }),
};
