import type { Epoch, Folder, ProjectPath } from '../units.ts';
import type { StepInfo } from './write.ts';

export interface HistoryStep {
  id: string;
  who: { kind: 'person' | 'agent' | 'outside'; name?: string };
  label: string;
  startedAt: Epoch;
  endedAt: Epoch;
  /** Content hashes; null: there was no such file. */
  files: { path: ProjectPath; before: string | null; after: string | null }[];
  targets?: StepInfo['targets'];
  /** The step this one takes back, or goes back to. */
  undoes?: string;
  /** Taken back together with that one: the other steps of an agent's turn. */
  alsoUndoes?: string[];
  /** The steps that this one brings back; `undoes` then names the one that had taken them out. */
  redoes?: string[];
  restoredTo?: string;
  keptInPlace?: Record<ProjectPath, string>;
  /** The same in all steps that one agent's turn has written; they are taken back together. */
  turn?: string;
  /** Not forgotten to save room; so neither is any step after it. */
  pinned?: boolean;
  /** In lists only. */
  undone?: boolean;
}

/** A step as the chat shows it. */
export interface HistoryRow extends HistoryStep {
  ownEdit?: boolean;
  out?: boolean;
  wentBackBefore?: boolean;
  layer?: { id: string; name: string };
}

/** Whether there is a step to take back or bring back, and what it did, where that is known. */
export interface CanStep {
  undo: boolean;
  redo: boolean;
  undoLabel?: string | undefined;
  redoLabel?: string | undefined;
  /** Why there is no history, in a sentence. */
  off?: string;
}

export type StepAnswer =
  | {
      ok: true;
      step?: string;
      files?: ProjectPath[];
      texts?: Record<ProjectPath, { previous: string; restored: string }>;
      /** The step renamed the project; this is its folder now. */
      renamed?: Folder;
    }
  /** Without a reason the person has thought better of it. `refusal` is a word for reports, and no person's to read. */
  | { ok: false; reason: string; undone?: true; refusal?: string };
