import type { Folder } from '../units.ts';

/** Bytes and files under way. */
export interface TransferProgress {
  bytesDone: number;
  bytesTotal: number;
  filesDone: number;
  filesTotal: number;
}

export interface SnapshotSummary {
  id: string;
  [detail: string]: unknown;
}

export interface ChangeSummary {
  /** Changed paths. */
  count: number;
  [detail: string]: unknown;
}

/** How a project's folder stands against its copy in the cloud. */
export type SyncStatus =
  | { at: 'hidden' | 'not-synced' | 'checking' | 'preparing' | 'waiting-for-zibbo' | 'finishing' | 'confirming' }
  | { at: 'up-to-date'; snapshotId: string }
  | { at: 'changes-to-send'; changes: ChangeSummary }
  | { at: 'update-available'; latest: SnapshotSummary }
  | { at: 'both-changed'; changes: ChangeSummary; latest: SnapshotSummary; conflictSnapshotIds: string[] }
  | { at: 'sending' | 'getting'; progress: TransferProgress }
  | { at: 'offline'; changes: ChangeSummary | null }
  | { at: 'failed'; failure: SyncFailure }
  | ({ at: 'off' } & SyncOff);

export type SyncFailure =
  | { reason: 'capture'; problems: Record<string, unknown>[] }
  | { reason: 'server' | 'upload-failed'; code: string | null }
  | { reason: 'rate-limited'; retryAfterMs: number }
  | { reason: 'upload-expired' };

export type SyncOff =
  | { reason: 'signed-out' | 'byok' | 'no-write-role' | 'removed' | 'limit-reached' | 'made-elsewhere' }
  | { reason: 'no-access'; workspace: string | null; changes: ChangeSummary | null }
  | { reason: 'too-big'; tooBig: Record<string, unknown> }
  | { reason: 'other-workspace'; workspace: string; signedIn: string };

export interface ComparedCopy {
  snapshot: SnapshotSummary;
  folder: Folder;
  /** Under which the studio server serves it. */
  studioId: string;
  role: string;
}
