import type { Epoch, Folder, Seconds } from '../units.ts';

/** A project as the person's list knows it; the page's record of the open project is the same one. */
export interface RecentProject {
  id: string;
  path: Folder;
  realPath: Folder;
  name: string;
  /** ISO time. */
  openedAt: string;
  createdAt?: Epoch;
  editedAt?: Epoch;
  pinned?: boolean;
  archived?: boolean;
  snoozedUntil?: Epoch;
  film?: string;
  changed?: boolean;

  /** The app made its folder; one that was found or added may be a stranger's. */
  made?: true;
  received?: boolean;
  sharedCopy?: true;
  copiedFrom?: { owner: string; reviewProjectId: string; folderMark?: string };
  importedFrom?: Folder;
  importedAt?: string;
  homeId?: string;
  folderFollows?: boolean;
  folderMark?: string;
  folderDevice?: number;
  pendingMark?: string;

  folderGone?: true;
  folderSilent?: true;
  readingBlocked?: true;

  posterPath?: string;
  posterMtime?: Epoch;
  posterRule?: number;
  posterFailed?: boolean;
  posterFailedAt?: Epoch;
  posterHidden?: boolean;
  hoverFrames?: number;
  sharedThumbnail?: { key: string } | null;

  durationSeconds?: Seconds;
  compositionSeconds?: Seconds;
  compositionWidth?: number;
  compositionHeight?: number;
  exports?: number;
  brandKit?: Record<string, unknown>;
  /** What its film is about: absent until its folder was read, empty while it has none. */
  topic?: string;
  /** Somebody else's work: its pages get no more rights than a stranger's. */
  sealed?: true;
  /** A web page has just handed it over for its storyboard, which is shown first. */
  boardFirst?: true;
  previewPaused?: true;
  shown?: Folder;
  request?: string;
}

/** Main process only: the folder under which the studio server serves a project. */
export interface OpenProject {
  id: string;
  dir: Folder;
}
