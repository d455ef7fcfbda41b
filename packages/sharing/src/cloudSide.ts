import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { VersionSnapshot } from './client/reviewClient.ts';

/** How a project stands against its copy in the cloud, for who wants to hand its files on. */
export type CloudMatch =
  | { at: 'off' }
  /** The cloud has just what is here. */
  | { at: 'same' }
  | { at: 'differs' }
  | { at: 'other_workspace'; workspace: string };

/** What sharing needs of the projects' copies in the cloud. */
export interface CloudSide {
  /** The project's state in the cloud that was sent when it had this fingerprint. */
  snapshotFor: (project: Folder, fingerprint: string) => Promise<VersionSnapshot | null>;
  match: (project: Folder) => Promise<CloudMatch>;
  /** The composition that a review in the workspace may show; null: in the one that the project syncs to. */
  compositionFor: (project: Folder, spaceId: string | null) => Promise<string | null>;
  storyboardReady: (project: Folder) => Promise<boolean>;
  /** For a project that somebody else shared, and that syncs with theirs. */
  sharedReview: (project: Folder) => Promise<string | null>;
}

/** Without a copy in the cloud a version is its film alone. */
export const noCloudSide: CloudSide = {
  snapshotFor: async () => null,
  match: async () => ({ at: 'off' }),
  compositionFor: async () => null,
  storyboardReady: async () => false,
  sharedReview: async () => null,
};
