import type { SessionPatch } from './patchPaths.ts';
import type { TextPatch } from './textPatch.ts';

/** A change to the letter. Every text that a session has held has its own revision. */
export interface Letters {
  from: number;
  to: number;
  patch: TextPatch;
}

export interface SessionPatchEvent {
  patches: SessionPatch[];
  /** In the order in which they take it back. */
  inversePatches: SessionPatch[];
  /** Who has caused it. */
  origin: string;
  /** Each once, as they first came. */
  opTypes: string[];
  /** Patches say what a value is, not how it was spelt; this does. Absent where the text is the same. */
  letters?: Letters;
}

export interface PersistError {
  error: { message: string; cause: unknown };
}

export interface SessionEvents {
  patch: SessionPatchEvent;
  change: undefined;
  selectionchange: readonly string[];
  'persist:error': PersistError;
}

/** What the history and the writer need of their session. */
export interface SessionCore {
  on: <Name extends keyof SessionEvents>(name: Name, handler: (event: SessionEvents[Name]) => void) => () => void;
  serialize: () => string;
  /**
   * `letters` is the same change as a text edit. It is used instead where the text is still the one that it was made
   * for.
   */
  applyPatches: (
    patches: readonly SessionPatch[],
    options?: { origin?: string; letters?: Letters | undefined },
  ) => void;
}

export const PATCHES_ORIGIN = '@vantora/sdk:applyPatches';
