import type { Folder, ProjectPath } from '../units.ts';

/** Bytes and files under way. */
export interface TransferProgress {
  bytesDone: number;
  bytesTotal: number;
  filesDone: number;
  filesTotal: number;
}

/** One state of a project in the cloud, as pages know it. */
export interface SnapshotSummary {
  id: string;
  /** The account that made it. */
  createdBy: string;
  createdByName?: string;
  /** What its sender wrote beside it: somebody else's words. */
  summary?: string;
  /** As the service writes it, in ISO 8601. */
  createdAt: string;
}

/** How a folder differs from the last state that both sides hold. */
export interface ChangeSummary {
  /** Changed paths, with those that came and went. */
  count: number;
  added: number;
  removed: number;
}

export interface NamedSpace {
  id: string;
  name: string;
}

/** How a project's folder stands against its copy in the cloud. */
export type SyncStatus =
  /** Sync is not offered, and nothing of it shows. */
  | { at: 'hidden' }
  | { at: 'not-synced' }
  | { at: 'checking' | 'preparing' | 'waiting-for-zibbo' | 'finishing' }
  /** The service gives up on the send at these times, in ISO 8601. */
  | { at: 'confirming'; uploadDeadline: string | null; verificationDeadline: string | null }
  | { at: 'up-to-date'; snapshotId: string }
  | { at: 'changes-to-send'; changes: ChangeSummary }
  | { at: 'update-available'; latest: SnapshotSummary }
  | {
      at: 'both-changed';
      changes: ChangeSummary;
      /** None: nobody else has sent anything, and a conflict that was saved earlier is open. */
      latest: SnapshotSummary | null;
      conflictSnapshotIds: string[];
    }
  | { at: 'sending' | 'getting'; progress: TransferProgress }
  | { at: 'offline'; changes: ChangeSummary | null }
  | { at: 'failed'; failure: SyncFailure }
  | ({ at: 'off' } & SyncOff);

export type SyncFailure =
  | { reason: 'capture'; problems: CaptureProblem[] }
  | { reason: 'server' | 'upload-failed'; code: string | null }
  | { reason: 'rate-limited'; retryAfterMs: number | null }
  | { reason: 'upload-expired' };

/** A file that keeps the project from syncing. */
export interface CaptureProblem {
  path: ProjectPath;
  problem: 'invalid-name' | 'unreadable' | 'changed' | 'symlink' | 'misplaced' | 'no-entrypoint';
  /** The rule that the path breaks, such as "local_path_too_long". */
  code?: string;
  /** The one in its name that cannot be stored everywhere. */
  character?: string;
  /** For "misplaced": where the project's folder should lie. */
  workspace?: string;
}

export type SyncOff =
  | { reason: 'signed-out' | 'byok' | 'no-write-role' | 'removed' | 'limit-reached' }
  | { reason: 'made-elsewhere'; workspace: NamedSpace }
  /** `sharedBy`: whose project it is, for one that was shared with the person. */
  | { reason: 'no-access'; workspace: string | null; sharedBy?: string; changes: ChangeSummary | null }
  | { reason: 'too-big'; tooBig: OverLimit }
  | { reason: 'other-workspace'; workspace: NamedSpace; signedIn: NamedSpace; changes: ChangeSummary | null };

/** Files by their number, everything else in bytes. */
export interface OverLimit {
  limit: 'file_count' | 'file_size' | 'project_size' | 'manifest_size';
  actual: number;
  maximum: number;
  /** The ten largest files, largest first. */
  biggest: { path: ProjectPath; size: number }[];
}

export interface SendOptions {
  /** What the person says about it. */
  summary?: { text: string; source: 'user' };
  resolvesConflictSnapshotIds?: string[];
  /** The send is given up where another version has come since. */
  expectedLatestSnapshotId?: string;
}

/** The versions that the person had before them when they chose. */
export interface SeenVersions {
  latest: string | null;
  conflicts: string[];
}

/** "stopped": sync was stopped, or the cloud has moved on, and nothing was done. */
export type Settled = { at: 'done' | 'stopped'; status: SyncStatus };

/** The project as it is here is one of its own now, too. `ids`: the conflicts that are open afterwards. */
export type SavedCopy = { at: 'saved'; copyPath: Folder; ids: string[] } | { at: 'stopped'; status: SyncStatus };

export interface CompareRequest {
  session: string;
  /** The cloud's latest first, then the conflicts. */
  snapshotIds: string[];
  /** Copies that the session has already are used again. */
  keep?: boolean;
}

export interface ComparedCopy {
  snapshot: SnapshotSummary;
  folder: Folder;
  /** Under which the studio server serves it. */
  studioId: string;
  /** "saved-here": a conflict that this computer has saved. "start": what both sides began from. */
  role?: 'saved-here' | 'start';
}

/** How many synced projects a workspace holds, and may hold; no limit where that is null. */
export interface SyncAllowance {
  used: number;
  limit: number | null;
}
