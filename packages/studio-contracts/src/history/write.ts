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

/** All files are checked first and written together or not at all; exactly one step. Null: there is no such file. */
export interface WriteRequest extends StepInfo {
  files: { path: ProjectPath; before: string | null; after: string | null }[];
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
