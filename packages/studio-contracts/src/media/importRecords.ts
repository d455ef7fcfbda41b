import type { ProjectPath, Seconds } from '../units.ts';
import type { MediaKind } from './mediaRecord.ts';

export interface ImportedFile {
  relPath: ProjectPath;
  kind: MediaKind;
  durationSeconds: Seconds | null;
  /** The project already had this content. */
  existing?: boolean;
  copiedPaths?: ProjectPath[];
}

export interface ImportOptions {
  /** Joins the import to the edit that places the files, as one step of the history. */
  undoKey?: string;
  folder?: ProjectPath;
  via?: string;
  replacement?: boolean;
}

export interface LibraryFile {
  sha: string;
  name: string;
  kind: MediaKind;
  durationSeconds: Seconds | null;
  usedCount: number;
  description?: string;
}
