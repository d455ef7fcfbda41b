import type { Epoch, Folder } from '../units.ts';
import type { RecentProject } from './recentProject.ts';

/** A file by its path, or what the page has recorded. */
export type StartingMedia = string | { name: string; bytes: Uint8Array };

export interface NewProject {
  /** The name is the person's own and is kept as it stands. */
  named?: boolean;
  media?: StartingMedia[];
  convertFrom?: Folder;
  inspirations?: string[];
  [detail: string]: unknown;
}

export interface OpenedProject extends RecentProject {
  /** The sub-folder whose files were one folder down and are back in place. */
  movedUp?: string;
}

export interface ProjectFacts {
  place: 'local' | 'external' | 'network' | 'cloud' | 'icloud';
  /** Name of the service of a "cloud" folder. */
  cloud?: string;
  bytes: number;
  files: number;
  /** Counting stopped early: there is more. */
  capped?: boolean;
  editedAt?: Epoch;
  createdAt?: Epoch;
}

/** Projects on this computer that are not in the list. */
export interface FoundProjects {
  projects: { sourcePath: Folder; name: string; shown: string; place: string }[];
  remotion: { sourcePath: Folder; name: string; shown: string }[];
  truncated: boolean;
  unsearched: string[];
  refused: string[];
  looking: boolean;
  partial: boolean;
}

export interface Poster {
  posterPath?: string;
  posterMtime?: Epoch;
  hoverFrames?: number;
}

export interface ImportResult {
  imported: { path: Folder; name: string; openedAt: string; importedFrom: Folder; importId: string }[];
  skipped: { sourcePath: Folder; name: string; reason: string; path?: Folder }[];
  truncated: boolean;
  passedOver: string[];
  /** A folder without a project that holds media: a film can be begun with it. */
  media: { folder: Folder; counts: Partial<Record<'video' | 'audio' | 'image', number>> } | null;
}

export interface ImportProgress {
  sourcePath: Folder;
  result?: ImportResult;
  error?: string;
}

export interface StorageUsage {
  kinds: {
    id: 'projects' | 'history' | 'kits' | 'models' | 'caches' | 'app';
    /** The person's own data, never cleared. */
    yours: boolean;
    bytes: number;
  }[];
  checkedAt: Epoch;
}

/** The folder for new projects. */
export interface ProjectsFolder {
  path: Folder;
  /** "ok": it can be used. */
  state: string;
  count: number;
  freeBytes?: number;
  overridden?: boolean;
  /** Projects still in an earlier folder. */
  left?: { path: Folder; count: number }[];
}

export interface MoveStatus {
  phase: 'idle' | 'checking' | 'moving' | 'paused' | 'done' | 'stopped';
  destination: Folder;
  /** The earlier folders that are being emptied. */
  sources: Folder[];
  total: number;
  moved: number;
  /** The size of all projects that can be moved. */
  bytes: number;
  movedBytes: number;
  skipped: { path: Folder; reason: string }[];
  /** Old folders that could not be removed after their copy. */
  leftovers: Folder[];
  problem: string | null;
}

export interface PickFiles {
  folders?: boolean;
  video?: boolean;
  recording?: boolean;
}
