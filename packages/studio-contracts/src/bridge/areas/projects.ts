import type {
  FoundProjects,
  ImportProgress,
  ImportResult,
  MoveStatus,
  NewProject,
  OpenedProject,
  PickFiles,
  StartingMedia,
  Poster,
  ProjectFacts,
  ProjectsFolder,
  StorageUsage,
} from '../../projects/projectRecords.ts';
import type { ListOrder } from '../../projects/homeList.ts';
import type { RecentProject } from '../../projects/recentProject.ts';
import type { Epoch, Folder, ProjectPath } from '../../units.ts';
import { call, event } from '../entry.ts';

export const projectsBridge = {
  // The list
  'projects:list': call<() => RecentProject[]>({ tab: true }),
  /** Null: the whole list changed, with the account. */
  'projects:changed': event<{ path: Folder } | null>({ tab: true }),
  'projects:named': event<{ path: Folder; name: string }>({ tab: true }),
  'projects:renamed': event<{ from: Folder; project: RecentProject }>({ tab: true }),
  'projects:freed': event<{ path: Folder }>({ tab: true }),
  'projects:organize': call<(project: Folder, field: 'pinned' | 'archived' | 'previewPaused', value: boolean) => void>({
    tab: true,
  }),
  'projects:snooze': call<(project: Folder, until: Epoch | null) => void>({ tab: true }),
  'projects:facts': call<(project: Folder) => ProjectFacts>({ tab: true }),
  /** Null: the person has not put anything in order yet. */
  'projects:order': call<() => ListOrder | null>({ tab: true }),
  /** `by`: the page that has changed it, which is told as well. */
  'projects:keepOrder': call<(order: ListOrder, by: string) => void>({ tab: true }),
  'projects:ordered': event<{ order: ListOrder; by: string }>({ tab: true }),
  'projects:pathOfId': call<(id: string) => Folder | null>({ tab: true }),

  // One project
  'projects:create': call<(name: string, details?: NewProject) => OpenedProject>({ tab: true }),
  /** Files and folders of media. */
  'projects:createFromMedia': call<(media: StartingMedia[]) => OpenedProject>({ tab: true }),
  /** Lays files of a project that has no film yet on its timeline, one after another. */
  'projects:beginFilm': call<(project: Folder, files: ProjectPath[]) => void>({ tab: true }),
  'projects:open': call<(project: Folder) => OpenedProject>({ tab: true }),
  'projects:rename': call<(project: Folder, name: string) => RecentProject>({ tab: true }),
  'projects:duplicate': call<(project: Folder) => RecentProject>({ tab: true }),
  /** Takes the entry off the list; the folder stays. */
  'projects:remove': call<(project: Folder) => void>({ tab: true }),
  /** Asks the person first; both lists are empty when they say no. */
  'projects:trash': call<(projects: Folder[]) => { trashed: Folder[]; failed: { path: Folder; reason: string }[] }>(),
  /** For a folder that the person moved; answers the project's path in the list. */
  'projects:relink': call<(project: Folder, folder: Folder) => Folder>({ tab: true }),
  'projects:reveal': call<(project: Folder) => void>(),
  'projects:takeMoved': call<() => { from: Folder; to: Folder }[] | null>({ tab: true }),
  'projects:hangRecovery': call<() => { projects: Folder[]; notice: { name: string } | null }>({ tab: true }),
  'projects:dismissHangNotice': call<() => void>({ tab: true }),

  // Asking for paths
  /** Empty: the person cancelled. */
  'projects:chooseFiles': call<(what: PickFiles) => string[]>(),
  'projects:chooseFolder': call<(options?: { session?: boolean }) => Folder | null>(),
  'projects:pathKind': call<
    (path: string, options?: Record<string, unknown>) => { kind: 'file' | 'folder' | 'gone'; path: string }
  >({ tab: true }),
  'projects:picture': call<(path: string) => string | null>({ tab: true }),

  // Finding and importing
  'projects:search': call<(options: { quick?: boolean; rewalk?: boolean }) => FoundProjects>({ tab: true }),
  'projects:searchPersonal': call<() => FoundProjects>({ tab: true }),
  'projects:found': event<FoundProjects>({ tab: true }),
  'projects:foundPoster': call<(folder: Folder) => Poster>({ tab: true }),
  'projects:confirmFound': call<(folders: Folder[]) => Folder[]>(),
  'projects:importFolder': call<(folder: Folder, only?: Folder[]) => ImportResult>({ tab: true }),
  'projects:importFolders': call<(folders: Folder[]) => ImportProgress[]>({ tab: true }),
  'projects:importProgress': event<ImportProgress>({ tab: true }),
  'projects:undoImport': call<(importIds: string[]) => { removed: Folder[]; stayed: number }>({ tab: true }),

  // Where projects lie, and how much they take
  'projects:root': call<() => { home: Folder; root: Folder }>({ tab: true }),
  'projects:openRoot': call<() => void>(),
  'projects:folder': call<() => ProjectsFolder>({ tab: true }),
  'projects:chooseSaveFolder': call<() => Folder | null>(),
  /** Takes only the folder that was just chosen. */
  'projects:setSaveFolder': call<(folder: Folder) => void>(),
  'projects:sizes': call<(projects: Folder[]) => Record<Folder, { bytes: number; capped?: boolean }>>({ tab: true }),
  'projects:storageUsage': call<(again?: boolean) => StorageUsage>({ tab: true }),
  'projects:clearStorage': call<(kindId: string) => StorageUsage>({ tab: true }),
  'projects:moveStart': call<(folders: Folder[]) => void>({ tab: true }),
  'projects:movePause': call<() => void>({ tab: true }),
  'projects:moveStatus': call<() => MoveStatus>({ tab: true }),
  'projects:moveProgress': event<MoveStatus>({ tab: true }),

  // Workspaces
  'projects:otherWorkspaces': call<() => { spaceId: string; name: string; count: number }[]>({ tab: true }),
  'projects:teamMoveOffer': call<(project: Folder) => { workspaceId: string; name: string } | null>({ tab: true }),
  'projects:moveToTeam': call<(project: Folder, workspaceId: string) => void>({ tab: true }),
};
