import type { RunLocks } from './runLocks.ts';
import type { StudioFileConflictError } from './saves/saveErrors.ts';

export interface FilmState {
  /** Raised to load the film's page anew. */
  version: number;
  /** A file that changed outside while an edit was on its way. Nothing is edited until the person has looked. */
  conflict: StudioFileConflictError | null;
  /** What happened to the project's folder, in a sentence. */
  gone: string | null;
  locks: RunLocks;
  canUndo: boolean;
  canRedo: boolean;
}
