import type { Account } from '../accounts.ts';

/** One video on a review page, from the order for it to the day somebody watches it. */
export interface Version {
  video_id: string;
  version_id: string;
  number: number;
  /** Of the request that ordered it. */
  operationId: string;
  order: VersionOrder;
  exportedAt: string;
  status: 'upload_pending' | 'processing' | 'checking' | 'ready' | 'failed';
  screening: 'checking' | 'held' | null;
  failure: string | null;
  moderation: Moderation | null;
  /** Part of the address that the film is put to; another one for each grant. */
  grant: string;
  /** Part of the addresses of film and pictures, for those who may see them. */
  watch: string;
  film?: Buffer;
  poster?: Buffer;
}

export interface VersionOrder {
  client_operation_id: string;
  title_snapshot: string;
  coordinate_width: number;
  coordinate_height: number;
  duration_seconds: number;
  source_fingerprint: string | null;
  local_upload: { size_bytes: number; checksum_sha256: string; content_type: string };
  snapshot?: Snapshot;
  from_review?: unknown;
}

interface Snapshot {
  composition_id: string;
  snapshot_id: string;
}

interface Moderation {
  message: string;
  review_request: 'available' | 'requested' | 'resolved';
  strikes: number;
}

export interface Grant {
  id: string;
  email: string;
  role: Role;
  revision: number;
  revoked_at: string | null;
}

export type Access = 'private' | 'public' | 'team' | 'invite';
export type Role = 'viewer' | 'commenter' | 'editor';

export interface Note {
  id: string;
  operationId: string;
  parentId: string | null;
  body: string;
  anchor: Record<string, unknown> | null;
  /** The picture of the storyboard that it is about. */
  boardTarget?: { frame: number } | undefined;
  version: Version | null;
  /** Account or guest, by an id that only the service knows. */
  authorId: string;
  authorName: string;
  authorRole: 'owner' | Role;
  status: 'open' | 'resolved';
  resolution: string | null;
  decidedBy: { display_name: string; at: string } | null;
  revision: number;
  statusRevision: number;
  createdAt: string;
  deletedAt: string | null;
  frame?: Buffer;
  analyticsRef: string;
  /** Counts all changes of the project's notes. */
  change: number;
}

export interface ReviewProject {
  project_id: string;
  studio_project_id: string;
  title: string;
  owner: Account;
  spaceId: string;
  createdAt: string;
  /** Null before the page is open, and once the link was turned off. */
  token: string | null;
  settings: { access_mode: Access; default_role: Role; comments_enabled: boolean; revision: number };
  opened: boolean;
  removed: boolean;
  held: boolean;
  takenDown: boolean;
  compositionId: string | null;
  versions: Version[];
  grants: Grant[];
  notes: Note[];
  changes: number;
  /** Who has opened the page; what its owner looks at as a guest does not count. */
  visits: number;
}
