import type { Epoch, Folder } from '../units.ts';
import type { SyncAllowance } from './syncStatus.ts';

/** A workspace of the person, as far as sync is concerned. */
export interface SyncWorkspace {
  id: string;
  name: string;
  kind: 'personal' | 'team';
  /** Where projects go that are synced for the first time. */
  signedIn: boolean;
  /** Why it does not sync. */
  refused?: 'not-enabled' | 'byok';
  /** Null where it is not known. */
  allowance: SyncAllowance | null;
}

/** A synced project, known by its workspace and this id together. */
export interface CloudProject {
  compositionId: string;
  title: string;
  /** Where it lies on this computer; null while it does not. */
  projectPath: Folder | null;
  previewUrl?: string | null;
  latest?: { createdAt: Epoch; createdBy: string; createdByName?: string };
}

export interface CloudWorkspace {
  id: string;
  name: string;
  projects: CloudProject[];
  /** Why its list could not be read now. */
  unreachable: 'offline' | 'failed' | null;
  /** There are more, of which the newest 500 are listed. */
  capped: boolean;
}

/** A folder of this computer that syncs. */
export interface SyncedFolder {
  projectPath: Folder;
  /** The workspace of its copy in the cloud. */
  ownerSpaceId: string;
  compositionId: string;
  /** The person is not signed in to that workspace. */
  away: boolean;
}

export type CloudProjects =
  | { at: 'listed'; here: SyncedFolder[]; workspaces: CloudWorkspace[] }
  | { at: 'signed-out' | 'offline' | 'hidden' };

/** The cloud project that a status is about while it comes to this computer. */
export interface CloudOpening {
  ownerSpaceId: string;
  compositionId: string;
  /** As a copy that does not sync. */
  duplicate: boolean;
}
