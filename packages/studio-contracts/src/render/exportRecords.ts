import type { Epoch, Folder, ProjectPath } from '../units.ts';
import type { ExportChoices } from './exportChoices.ts';

export interface ExportFolder {
  path: Folder;
  name: string;
  /** It is no longer there. */
  missing?: boolean;
}

export interface ExportFolders {
  current: ExportFolder;
  offered: ExportFolder[];
}

export interface LastExport {
  id: string;
  filename: string;
  /** Made from the project as it is now. */
  current: boolean;
  settings: ExportChoices | null;
}

/** What an export starts from, with the person's own choices laid over it. */
export interface OfferedExport {
  choices: ExportChoices;
  /** An earlier export of the project has left its settings. */
  saved: boolean;
  declared: number | null;
  picked: boolean;
}

export interface FinishedExport {
  id: string;
  filename: string;
  savedAs: string;
  /** The folder, as people name it. */
  savedIn: string;
  gone: boolean;
  /** The place it was saved to does not answer. */
  silent?: true;
  status: 'complete';
  size: number;
  createdAt: Epoch;
  /** Milliseconds. */
  durationMs?: number;
  copyOf?: string;
}

export interface CloudUpload {
  leftOut: { path: ProjectPath; reason: 'blocklisted' | 'received' | 'file_type' }[];
  missing: ProjectPath[];
  tooBig: boolean;
  sizeBytes: number;
  limitBytes: number;
}
