import type { Folder, ProjectPath, Seconds } from '../units.ts';
import type { MediaKind } from './mediaRecord.ts';

export interface ImportedFile {
  relPath: ProjectPath;
  kind: MediaKind;
  durationSeconds: Seconds | null;
  /** The project already had this content. */
  existing?: boolean;
  copiedPaths?: ProjectPath[];
}

/** What came in, in the order in which it was named, and a sentence for whatever did not or will not look right. */
export interface ImportAnswer {
  files: ImportedFile[];
  notes: string[];
}

/** Steps with the same key are one step of the history, however late they come. */
export interface OneUndo {
  key: string;
  label: string;
}

export interface ImportOptions {
  /** Names the import in `assets:importProgress` and for `assets:stopImport`. */
  id?: string;
  /** Joins the import to the edit that places the files. */
  undo?: OneUndo;
  /** "assets" unless given. */
  folder?: ProjectPath;
  /** How the files came, for usage figures: "media-picker". */
  via?: string;
  /** The file takes the place of one in the film. */
  replacement?: boolean;
}

export interface ImportProgress {
  projectPath: Folder;
  id: string;
  /** The name of the file that is being brought in. */
  name: string;
  at: 'waiting' | 'converting' | 'copying';
  /** Share of the whole import, 0 to 1. */
  done: number;
}

export interface LibraryFile {
  sha: string;
  name: string;
  kind: MediaKind;
  durationSeconds: Seconds | null;
  usedCount: number;
  sizeBytes: number;
  description?: string;
}

export interface GoneMedia {
  why: 'absent' | 'exported' | 'moved';
  /** Files of the missing one's name, elsewhere in the project. */
  same: ProjectPath[];
  videos: ProjectPath[];
  /** The person has let it go. */
  removed: boolean;
}
