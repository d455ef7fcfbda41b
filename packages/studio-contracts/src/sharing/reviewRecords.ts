import type { Epoch, Folder } from '../units.ts';

/** `private`: the link is off. `invite`: only people whose address was invited. */
export type AccessMode = 'private' | 'public' | 'team' | 'invite';
export type ReviewRole = 'viewer' | 'commenter' | 'editor';

/** What a workspace may do with its share pages. */
export interface ReviewEntitlements {
  workspace_id: string;
  /** Beside "private" and "public", which all have. */
  allowed_collaborative_access_modes: AccessMode[];
  /** False: nobody gets the role "editor" anew. */
  can_offer_edit?: boolean;
}

/** How the share page of a project stands. */
export interface ReviewStatus {
  /** The review project. */
  projectId: string;
  /** Null before the page is open, and once it was taken down. */
  url: string | null;
  /** The project has its place at the service, and nobody has opened its page yet: making the link was interrupted. */
  unopened?: true;
  access: AccessMode;
  /** What people who open the link may do. */
  role: ReviewRole;
  space: { id: string; name: string } | null;
  /** Null: the service could not say. */
  entitlements: ReviewEntitlements | null;
  /** Paused for anyone with the link while a report about the page is looked into. */
  held?: true;
  takedown?: { url?: string };
  /** The page shows the storyboard as it was synced. */
  storyboard?: true;
  version?: ShareVersion;
  /** The link moves here from another workspace. `stuck`: the old one could not be turned off. */
  oldLink?: { stuck: boolean; space: string };
}

/** The video on a share page, and the one that could be. */
/** Whether the project's files have to go with a video, or must not. Without a word they go where they match it. */
export type VersionFiles = 'required' | 'none';

export interface ShareVersion {
  /** `current`: it shows the project as it is now, and is the newest that is ready. */
  last: { exportedAt: Epoch; current: boolean } | null;
  /** The newest export. */
  source: 'ready' | 'not-mp4' | 'stale' | 'none';
  exporting: UploadStep | null;
  /** Why the last try failed, in a sentence. */
  failure: string | null;
  retryable?: boolean;
  /** A new export would help. */
  exportHelps?: boolean;
  /** The project's files were to go with the video, and are another state by now: it may go alone. */
  filesMissing?: boolean;
  /** Uploaded, and still being checked. */
  held?: boolean;
  /** No more versions are taken. */
  blocked?: boolean;
  rejection?: {
    reviewRequest: 'available' | 'requested' | 'resolved';
    /** After another rejection the account may share no new versions. */
    lastStrike: boolean;
  };
  thumbnail?: { url: string };
}

/** A video on its way to the share page. */
export interface UploadStep {
  step: 'preparing' | 'uploading' | 'processing' | 'checking';
  /** Bytes, while uploading. */
  sent: number;
  total: number;
  screening?: 'checking' | 'held';
  /** The check, or the step, takes longer than it should. */
  late?: boolean;
  slow?: boolean;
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

/** Where a project's first link would go. */
export interface ReviewDestination extends ReviewSpace {
  existingProjectId?: string;
  resumingRegistration?: boolean;
  sharingState?: string;
}

/** An address that was invited. */
export interface ReviewGrant {
  id: string;
  email: string;
  role: ReviewRole;
  revision: number;
  revoked_at?: string | null;
  can_revoke?: boolean;
}

export interface GrantOperation {
  /** The same for every try: the service knows a repeated request by it. */
  client_operation_id: string;
  email: string;
  role: ReviewRole;
  /** Of the grant that the address already has. */
  expected_revision: number | null;
}

/** `final`: the service has refused, and the same request will not help. */
export type GrantAnswer = { grant: ReviewGrant } | { failure: string; final: boolean };

/** A review project of one's own workspace. */
export interface ManagedProject {
  project_id: string;
  title: string;
  /** ISO time. */
  created_at: string;
  poster_url?: string | null;
}

export type LinkState = { state: 'on'; access: AccessMode } | { state: 'off' | 'taken-down' | 'paused' };

export interface FilesState {
  at: 'off' | 'included' | 'other_workspace' | 'changed' | 'not_synced';
  /** Where the project syncs to instead. */
  workspace?: string;
}

/** A project that somebody else shared with the person. */
export interface SharedCard {
  projectId: string;
  title: string;
  role: ReviewRole;
  ownerName: string | null;
  workspaceName: string | null;
  linkOn: boolean;
  canOpenInStudio: boolean;
  posterUrl?: string | null;
  /** Where the person works on it on this computer. */
  projectPath?: Folder;
  /** ISO time. */
  sharedAt: string;
}

/** `capped`: there are more, of which the newest are listed. */
export type SharedList = { at: 'off' } | { at: 'listed'; projects: SharedCard[]; capped: boolean };

/** With which removals end when the person said no to the app's own question. */
export const NOT_REMOVED = 'Nothing was removed.';
export const NOT_UPLOADED = 'Nothing was uploaded.';
export const NOT_SHARED = 'Nothing was shared.';
export const NOT_WIDENED = 'Nothing was changed: only the same people as before can open the link.';
/** The person was asked first and said no, which is no failure. */
export const isDeclined = (sentence: string): boolean =>
  [NOT_REMOVED, NOT_UPLOADED, NOT_SHARED, NOT_WIDENED].includes(sentence);

/** Told while a version goes up, and once its picture can be read. */
export interface ReviewProgress {
  projectPath: Folder;
  exporting: UploadStep | null;
  thumbnail?: true;
}
