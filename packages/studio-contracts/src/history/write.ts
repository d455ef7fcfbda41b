import type { PatchTarget } from '../edits/patchTarget.ts';
import type { ProjectPath } from '../units.ts';

/** What every write says about its step of the history. */
export interface StepInfo {
  label: string;
  /** Writes with the same key join one step while they follow each other closely. */
  coalesceKey?: string;
  /** The longest pause between two that still join; null: they join however late. */
  coalesceMs?: number | null;
  targets?: (PatchTarget & { file: ProjectPath; name?: string })[];
}

/** One file of a write. Null: there is no such file. Who has not the text before names its version. */
export type FileWrite = { path: ProjectPath; after: string | null } & ({ before: string | null } | { version: string });

/** All files are checked first and written together or not at all; exactly one step. */
export interface WriteRequest extends StepInfo {
  files: FileWrite[];
}

export interface FileConflict {
  ok: false;
  /** "file conflict: " and the path. */
  error: string;
  path: ProjectPath;
  currentVersion: string;
  currentContent: string;
}

export interface Written {
  ok: true;
  /** Null: nothing changed. */
  entryId: string | null;
  files: { path: ProjectPath; changed: boolean; version: string; backupPath?: ProjectPath }[];
}

export type WriteAnswer = Written | FileConflict;

/** A request repeated with the same token answers what it answered before, and writes nothing again. */
export const WRITE_TOKEN_HEADER = 'X-Vantora-Write-Token';
/** For changes whose body has no room for it: a `StepInfo` as JSON, percent-encoded; every field may be missing. */
export const STEP_HEADER = 'X-Vantora-Step';
