import type { Folder } from '../units.ts';

/** Who made a version: the signed-in person on another computer, somebody with a name, or somebody. */
export type VersionSender = { at: 'you' | 'someone' } | { at: 'named'; name: string };

/** A `SyncStatus` as the buttons and panels around a project draw it. */
export type SyncView =
  | { at: 'not-synced' | 'up-to-date' | 'failed' }
  /** It does not sync, for a reason that its panel tells; whatever needs no sync goes on. */
  | { at: 'other'; /** The workspace that it belongs to, where the person is in another one. */ syncsTo?: string }
  | { at: 'changes' | 'offline'; /** Changes that the cloud does not have. */ toSend: number }
  | { at: 'update'; sender: VersionSender; /** ISO time. */ sentAt: string }
  | { at: 'both'; toSend: number; sender: VersionSender; sentAt: string | null }
  | { at: 'working'; progress?: { verb: 'Sending' | 'Getting'; percent: number } };

/** What the person chose to keep after both sides changed; `theirs` and `combine` have changed the folder. */
export type ConflictChoice = { sender?: VersionSender } & (
  | { keep: 'mine' | 'theirs' | 'combine' }
  | { keep: 'copy'; copyPath: Folder }
);

/** The sync of one project, for whoever stands outside its own panel. */
export interface ProjectSync {
  view: SyncView;
  choice: ConflictChoice | null;
  /**
   * "opened": the person has to look, and the sync panel is there for it. "not-offered": the workspace does not sync, as
   * only the first try tells.
   */
  send: () => Promise<'synced' | 'conflict' | 'opened' | 'not-offered'>;
  /** Fails with the reason where nothing came. */
  get: () => Promise<void>;
  /** Both sides side by side; absent while only one has changed. */
  compare?: () => void;
  /** Opens the sync panel; false where there is none. */
  details: () => boolean;
  /** Of the workspace that the project syncs to. */
  workspaceName: () => Promise<string | undefined>;
  forgetChoice: () => void;
  openCopy: () => Promise<void>;
}
