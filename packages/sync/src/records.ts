import type { Epoch, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SyncWorkspace } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type {
  CaptureProblem,
  CompareRequest,
  ComparedCopy,
  OverLimit,
  SavedCopy,
  SeenVersions,
  SendOptions,
  Settled,
  SnapshotSummary,
  SyncStatus,
} from '@vantora/studio-contracts/sync/syncStatus.ts';

/** A file's content, known by its digest (64 lower-case hexadecimal digits). */
export interface Blob {
  sha256: string;
  size: number;
}

export interface SyncedFile extends Blob {
  path: ProjectPath;
}

/** What a snapshot holds. */
export interface SyncManifest {
  format_version: 1;
  entrypoint: string;
  files: SyncedFile[];
}

/** Rebuilt from checked values only. `sha256` is that of `canonical`, and names the manifest on both sides. */
export interface CheckedManifest {
  document: SyncManifest;
  canonical: string;
  sha256: string;
}

/** What a workspace takes of one project. */
export interface PushLimits {
  maxFiles: number;
  maxFileBytes: number;
  maxProjectBytes: number;
  maxManifestBytes: number;
}

/** A project's folder as it would be sent. */
export type Capture =
  | {
      at: 'captured';
      manifest: CheckedManifest;
      settled: SettledState;
      /** Files that are being written at this moment. */
      waiting: ProjectPath[];
      /** Links that lead out, exports and the like. */
      leftOut: ProjectPath[];
    }
  | CaptureRefused;

export type CaptureRefused = { at: 'problems'; problems: CaptureProblem[] } | { at: 'too-big'; over: OverLimit };

/** A project is sent only once both are false. */
export interface SettledState {
  agentTurnOpen: boolean;
  projectLocked: boolean;
}

/** One state of a project in the cloud. */
export interface SyncSnapshot {
  id: string;
  compositionId: string;
  baseSnapshotId: string | null;
  publicationOutcome: PublicationOutcome;
  conflictedWithSnapshotId: string | null;
  conflictState: 'open' | 'resolved' | 'discarded' | null;
  resolvedBySnapshotId: string | null;
  createdBy: string;
  createdByName: string;
  clientType: string;
  summary: string;
  summarySource: string;
  manifestSha256: string;
  createdAt: string;
  manifest: CheckedManifest | null;
}

/** "conflict_saved": the cloud had moved on, and the state lies beside the newest one. */
export type PublicationOutcome = 'published' | 'conflict_saved';

/** The service's record of a project in the cloud, kept whole. */
export interface Composition {
  id: string;
  title: string;
  latestSnapshotId: string | null;
  [detail: string]: unknown;
}

/** One folder, for one account at one service. */
export interface BindingKey {
  /** The service's address. */
  backend: string;
  account: string;
  projectPath: Folder;
}

/** Ties a folder to its composition. `base` is the last state that both sides hold. */
export interface SyncBinding extends BindingKey {
  version: 1;
  compositionId: string;
  ownerSpaceId: string;
  boundAt: Epoch;
  /** None until the service has made it. */
  composition?: Composition;
  etag?: string | null;
  base: { snapshotId: string; manifest: SyncManifest; manifestSha256: string } | null;
  inflight: SendUnderWay | null;
  /** Names the folder on its drive, wherever it is moved. */
  folderMark?: string;
  /** The folder was thrown away. Put back it syncs on; another one in its place is another project. */
  isGone?: true;
  /** Conflicts that this folder has saved, newest last. */
  savedHere: string[];
  gettingFromCloud?: true;
  getToken?: string;
  duplicate?: true;
  sharedFrom?: SharedFrom;
  /** Where a shared project was put; never without `sharedFrom`. */
  placedIn?: string;
  owner?: { name: string; kind: 'personal' | 'team' };
  /** The cloud when it was last asked; what this computer has changed there since is in it. */
  seen?: SeenInCloud;
}

export interface SeenInCloud {
  latest: SnapshotSummary | null;
  /** Of its manifest. */
  latestSha256?: string;
  openConflictIds: string[];
  /** All files of the last send are up, and the service looks at them. */
  isBeingSaved: boolean;
}

/** Somebody else's share that a project was opened from. */
export interface SharedFrom {
  reviewProjectId: string;
  /** Whose it is, by name. */
  owner?: string;
  [detail: string]: unknown;
}

export type SendSummary = NonNullable<SendOptions['summary']>;

export interface SendUnderWay {
  /** Of the send; a repeated request with it makes nothing twice. */
  idempotencyKey: string;
  baseSnapshotId: string | null;
  resolvesConflictSnapshotIds: string[];
  summary: SendSummary | null;
  manifest: SyncManifest;
  manifestSha256: string;
  uploadId: string | null;
  snapshotId: string | null;
  uploadDeadline: string | null;
  verificationDeadline: string | null;
  begunAt: Epoch;
  /** Digests that the service has. */
  sent: string[];
  multipart: Record<string, { uploadId: string; partsDone: number[] }>;
}

/** What pages, agents and other concerns ask of sync. Every call may fail with a `Refusal`. */
export interface SyncEngine {
  status: (project: Folder) => Promise<SyncStatus>;
  check: (project: Folder) => Promise<SyncStatus>;
  start: (project: Folder) => Promise<SyncStatus>;
  stop: (project: Folder) => Promise<SyncStatus>;
  sendProject: (project: Folder, options?: SendOptions) => Promise<SyncStatus>;
  confirmSend: (project: Folder) => Promise<SyncStatus>;
  cancelSend: (project: Folder) => Promise<SyncStatus>;
  getProject: (project: Folder) => Promise<SyncStatus & { installed?: boolean }>;
  discardConflict: (project: Folder, snapshotId: string) => Promise<SyncStatus>;
  fetchForCompare: (project: Folder, what: CompareRequest) => Promise<ComparedCopy[]>;
  handOffCompare: (project: Folder, session: string, jobId?: string) => Promise<void>;
  releaseCompare: (project: Folder, session: string) => Promise<void>;
  /** Finishes what a crash has left half done while files came from the cloud. */
  recoverInstall: (project: Folder) => Promise<void>;
  keepMine: (project: Folder, seen: SeenVersions) => Promise<Settled>;
  takeTheirs: (project: Folder, seen: SeenVersions) => Promise<Settled>;
  saveMineAsCopy: (project: Folder, conflicts: string[]) => Promise<SavedCopy>;
  /** The binding of a folder for who is signed in. */
  binding: (project: Folder) => Promise<SyncBinding | null>;
  /** Gives the copy in the cloud its new title. False: there is none, or it is out of reach. */
  rename: (project: Folder, title: string) => Promise<boolean>;
  /** By project folder: the workspace that owns its copy in the cloud. */
  owners: () => Promise<ReadonlyMap<Folder, string>>;
  workspaces: () => Promise<SyncWorkspace[]>;
}
