import type { CommentAnchor } from '../comments/commentThread.ts';
import type { Epoch, Folder, ProjectPath } from '../units.ts';

/** What reviewers say of a project. */
export interface ReviewFeed {
  project: Folder;
  /** "offline": the service does not answer, and `comments` are those of the last time. */
  state: 'none' | 'loading' | 'ready' | 'offline';
  comments: ReviewComment[];
  latestVersionId: string | null;
  reviewUrl: string | null;
  syncedAt: Epoch | null;
  canComment: boolean;
  /** The storyboard is another one than reviewers saw. */
  boardChangedSince: boolean;
  /** Versions whose film is another one than the project's now. */
  changedSince: string[];
}

/** Times are the film's, points the pixels of the version it was made on (`origin`). */
export type ReviewAnchor = Extract<CommentAnchor, { kind: 'moment' | 'range' | 'region' }>;

export interface ReviewComment {
  id: string;
  /** For a reply: the comment that began its thread. */
  parentId: string | null;
  body: string;
  anchor: ReviewAnchor | null;
  /** A comment on the storyboard: the card that it is about. */
  boardTarget: Record<string, unknown> | null;
  /** The video that the reviewer saw. */
  origin: ReviewOrigin | null;
  /** The picture that they saw; see `hasFrame` while it is being fetched. */
  framePath: ProjectPath | null;
  hasFrame: boolean;
  author: string;
  authorRole: string | null;
  status: string | null;
  /** How it was resolved. */
  resolution: string | null;
  /** The service has handed it on; nothing can be decided here. */
  forwarded: boolean;
  revision: number;
  statusRevision: number | null;
  createdAt: string;
  deleted: boolean;
  canResolve: boolean;
  decidedBy: string | null;
  decidedAt: string | null;
  /** Names the comment in reports on usage, and says nothing of it. */
  analyticsRef?: string;
}

export interface ReviewOrigin {
  versionId: string;
  title: string | null;
  exportedAt: string;
  width: number;
  height: number;
  /** The project's state in the cloud that the video was made of. */
  snapshot: { compositionId: string; snapshotId: string } | null;
}

/** What became of a decision or a reply. */
export type ThreadResult =
  | { ok: true; statusRevision: number | null }
  | { ok: false; reason: 'denied' | 'gone' | 'offline' | 'signed-out' | 'forwarded' | 'conflict' | 'failed' };
