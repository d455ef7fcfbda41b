import type { Epoch, Folder, Seconds } from '../units.ts';

/** The look of a finished film, kept for others. */
export interface SavedStyle {
  /** Stays the same when the style is replaced. */
  id: string;
  name: string;
  /** The film that it was taken from. */
  projectPath: Folder;
  savedAt: Epoch;
}

export type StyleStage = 'prep' | 'taste' | 'season' | 'plate';

/** Work is counted in the seconds that it is expected to take. */
export interface StylePace {
  stage: StyleStage;
  plan: Record<StyleStage, Seconds>;
  done: Seconds;
  /** What the step under way takes, which began at `since`. */
  current: Seconds;
  since: Epoch;
  /** Claims about the look, so far. */
  details: number;
}

/** How the taking of a style stands; the app takes one at a time. `name`: as it shall be called. */
export type StyleProgress = { projectPath: Folder; name: string } & (
  | ({ at: 'running' } & StylePace)
  | { at: 'done'; styleId: string; claims: number }
  /** `takenId`: the style that has this name already. */
  | { at: 'failed'; message: string; takenId?: string }
  | { at: 'cancelled' }
);

/** Chats of a project from which a style can be taken. */
export interface StyleSources {
  sessions: number;
  /** They can no longer be read. */
  missing: number;
  /** Held with agents whose chats are not read. */
  otherEngines: number;
}
