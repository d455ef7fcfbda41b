import type { Folder } from '@vantora/studio-contracts/units.ts';
import { boardMatchesManifest } from '@vantora/sync/storyboard/storyboardBoard.ts';
import type { SyncBinding, SyncEngine } from '@vantora/sync/records.ts';
import type { VersionSnapshot } from './client/reviewClient.ts';

/** How a project stands against its copy in the cloud, for who wants to hand its files on. */
export type CloudMatch =
  | { at: 'off' }
  /** The cloud has just what is here. */
  | { at: 'same' }
  | { at: 'differs' }
  | { at: 'other_workspace'; workspace: string };

interface CloudParts {
  /** Nothing where projects do not sync. */
  engine: () => Promise<Pick<SyncEngine, 'binding' | 'status'> | undefined>;
  signatureOf: (project: Folder) => Promise<string>;
  /** The workspace that the person is signed in to, where its pages show storyboards. */
  storyboardSpace: () => Promise<string | undefined>;
  /** A review of the person's own workspace that shows a composition. */
  findReview: (spaceId: string, compositionId: string) => Promise<string | null>;
}

/** What sharing needs of the projects' copies in the cloud. */
export function createCloudSide({ engine, findReview, signatureOf, storyboardSpace }: CloudParts) {
  /** The binding of a project whose last state in the cloud is the one that lies here. */
  async function matching(project: Folder): Promise<SyncBinding | null> {
    const sync = await engine();
    const binding = await sync?.binding(project);
    if (!sync || !binding?.base) return null;
    const status = await sync.status(project);
    return status.at === 'up-to-date' && status.snapshotId === binding.base.snapshotId ? binding : null;
  }

  /** The same for a project of the person's own workspace whose pages show storyboards. */
  async function withStoryboard(project: Folder): Promise<SyncBinding | null> {
    const binding = await matching(project);
    return binding && !binding.sharedFrom && binding.ownerSpaceId === (await storyboardSpace()) ? binding : null;
  }

  return {
    /** The project's state in the cloud, if it is that of the film with this fingerprint. */
    async snapshotFor(project: Folder, fingerprint: string): Promise<VersionSnapshot | null> {
      const binding = await matching(project);
      if (!binding || (await signatureOf(project)) !== fingerprint) return null;
      return { composition_id: binding.compositionId, snapshot_id: binding.base!.snapshotId };
    },
    async match(project: Folder): Promise<CloudMatch> {
      const status = await (await engine())?.status(project);
      if (!status || status.at === 'hidden') return { at: 'off' };
      if (status.at !== 'off') return { at: status.at === 'up-to-date' ? 'same' : 'differs' };
      if (status.reason !== 'other-workspace') return { at: 'off' };
      return { at: 'other_workspace', workspace: status.workspace.name };
    },
    /** The composition whose storyboard a review in the workspace may show. */
    async compositionFor(project: Folder, spaceId: string | null): Promise<string | null> {
      const binding = await withStoryboard(project);
      return binding && (spaceId === null || spaceId === binding.ownerSpaceId) ? binding.compositionId : null;
    },
    async storyboardReady(project: Folder): Promise<boolean> {
      const binding = await withStoryboard(project);
      return binding !== null && boardMatchesManifest(project, binding.base!.manifest.files);
    },
    /** For a project that somebody else shared, or that another computer has put out for review. */
    async sharedReview(project: Folder): Promise<string | null> {
      const binding = await (await engine())?.binding(project);
      if (!binding) return null;
      return binding.sharedFrom?.reviewProjectId ?? findReview(binding.ownerSpaceId, binding.compositionId);
    },
  };
}

export type CloudSide = ReturnType<typeof createCloudSide>;
