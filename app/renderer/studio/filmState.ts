import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ClipDifference } from './clipDifferences.ts';
import type { RunLocks } from './runLocks.ts';

/** A scene that is shown and edited alone. */
export interface EnteredScene {
  path: ProjectPath;
  /** The edit id of the element that plays it. */
  mount?: string | undefined;
  label: string;
  /** When it begins in the film. */
  start: Seconds;
}

export interface FilmState {
  /** Null: the whole film. */
  scene: EnteredScene | null;
  /** The way there from the film, `scene` last. */
  scenes: readonly EnteredScene[];
  /** Values that the person tries out for the shown page's variables. Nothing of them is written. */
  triedVariables: Readonly<Record<string, unknown>>;
  /** Raised to load the film's page anew. */
  version: number;
  /** Why edits are not saved for now, in a sentence. */
  savePaused: string | null;
  /** What happened to the project's folder, in a sentence. */
  gone: string | null;
  /** An agent has begun, or is about to. */
  atWork: boolean;
  /** Its first film is written, and not on the screen yet. */
  arriving: boolean;
  /** What became of the clips when an agent last wrote. */
  written: readonly ClipDifference[];
  locks: RunLocks;
  canUndo: boolean;
  canRedo: boolean;
  /** What the next of these steps did, where that is known. */
  undoLabel?: string | undefined;
  redoLabel?: string | undefined;
}
