import type { Epoch } from '../units.ts';

export type AccessMode = 'private' | 'public' | 'team' | 'invite';
export type ReviewRole = 'viewer' | 'commenter' | 'editor';

export interface ReviewStatus {
  reviewProjectId: string;
  url: string;
  access_mode: AccessMode;
  default_role: ReviewRole;
  comments_enabled: boolean;
  revision: number;
  /** The link was taken down. */
  takedown?: boolean;
  storyboard?: true;
  version?: { state: string; thumbnail?: string; [detail: string]: unknown };
  /** A link of an earlier kind is still on. */
  oldLink?: boolean;
}

export interface ReviewEntitlements {
  workspace_id: string;
  allowed_collaborative_access_modes: AccessMode[];
}

export interface ReviewSpace {
  id: string;
  name: string;
  signedIn: boolean;
  lastUsedAt?: Epoch | null;
  canCreate?: boolean;
  /** Null: the service could not say. */
  entitlements: ReviewEntitlements | null;
}

export interface ReviewDestination extends ReviewSpace {
  existingProjectId?: string;
  resumingRegistration?: boolean;
  sharingState?: string;
}

export interface ReviewGrant {
  id: string;
  email: string;
  role: ReviewRole;
  revision: number;
}

/** A project that somebody else shared. */
export interface SharedCard {
  reviewProjectId: string;
  title: string;
  owner?: string;
  thumbnail?: string;
  [detail: string]: unknown;
}

export interface ReviewFeed {
  state: string;
  comments: ReviewComment[];
  latestVersionId: string | null;
  reviewUrl: string | null;
  syncedAt: Epoch | null;
  canComment: boolean;
  boardChangedSince: boolean;
}

export interface ReviewComment {
  id: string;
  body: string;
  author: string;
  revision: number;
  status: string;
  statusRevision?: number;
  /** For a reply: the comment that began its thread. */
  parentId?: string | null;
  /** The video that the reviewer saw. */
  origin?: { versionId: string };
  [detail: string]: unknown;
}
