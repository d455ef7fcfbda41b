import type { Epoch, Folder, ProjectPath } from '../units.ts';
import type { ExportChoices } from './exportChoices.ts';

export interface ExportFolder {
  path: Folder;
  name: string;
  /** It is no longer there. */
  missing?: boolean;
  /** What is free on its disk; absent where that does not answer. */
  freeBytes?: number;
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
  /** As its page stands now; null while that holds no film. */
  film: { width: number; height: number; seconds: number | null } | null;
  choices: ExportChoices;
  /** An earlier export of the project has left its settings. */
  saved: boolean;
  declared: number | null;
  picked: boolean;
  /** The rate that the film's blends were made for. */
  joinRate: number | null;
  /** Where the next export is rendered unless the person says otherwise; null while the cloud is not offered. */
  place: 'mac' | 'cloud' | null;
}

export interface FinishedExport {
  id: string;
  /** "MP4, 1080p" */
  label: string;
  /** The short name under which the server gives it out. */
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
  cloud?: true;
  /** Decibels by which the sound was lowered to the usual loudness. */
  audioLoweredDb?: number;
}

/** Why an export cannot start or go on for want of room. */
export interface DiskRefusal {
  message: string;
  /** Bytes still missing. */
  more: number;
  /** "this disk" where it has no name. */
  disk: string;
  folder: Folder;
  /** Another export folder would help. */
  onOutput: boolean;
}

export interface FailedExport {
  jobId: string;
  projectPath: Folder;
  label: string;
  /** For another try. */
  settings: ExportChoices;
  /** One sentence that says what to do. */
  error: string;
  at: Epoch;
  cloud?: true;
  /** The film was made and lies here in the project; only saving it failed. */
  kept?: ProjectPath;
  /** An agent can put it right: a scene is missing or empty, or the page is broken. */
  fault?: 'scene_missing' | 'scene_empty' | 'script';
  refusal?: DiskRefusal;
  /** The export folder does not take files. */
  folderRefused?: true;
  /** An earlier render in the cloud may still be under way and charged. */
  cloudPending?: true;
}

export interface CloudUpload {
  leftOut: { path: ProjectPath; reason: 'blocklisted' | 'received' | 'file_type' }[];
  missing: ProjectPath[];
  tooBig: boolean;
  sizeBytes: number;
  limitBytes: number;
}
