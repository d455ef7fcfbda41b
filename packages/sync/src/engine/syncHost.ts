import type { ReadAccess } from '@vantora/account/access.ts';
import type { ProjectMakerParts } from '@vantora/projects/createProject.ts';
import type { Recents } from '@vantora/projects/list/recents.ts';
import type { Workspace } from '@vantora/projects/workspaces/choosePlacement.ts';
import type { CloudOpening } from '@vantora/studio-contracts/sync/cloudProjects.ts';
import type { NamedSpace, SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Epoch, Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ReceivedParts } from '../receivedMark.ts';

/** What sync needs of the app around it. */
export interface SyncHost {
  access: ReadAccess;
  /** Another word for each person and workspace; nothing while nobody is signed in. Known at once. */
  who: () => string | undefined;
  /** The person, as versions in the cloud name their makers. */
  userId: () => string | undefined;
  /** Where sync keeps its records and what is under way. */
  folder: Folder;
  projectsRoot: () => Folder;
  /** All that the person belongs to; null while the service does not say. */
  workspaces: () => Promise<Workspace[] | null>;
  /** Of which site's workspaces the folders count; nothing while workspaces have none. */
  workspaceFolders: () => { dev: boolean } | undefined;
  /** The workspace whose folder a project lies in. */
  madeIn: (project: Folder) => Promise<NamedSpace | undefined>;
  titleOf: (project: Folder) => Promise<string>;
  /** The film's picture, and when its film was last changed. */
  posterOf: (project: Folder) => Promise<{ file: string; editedAt: Epoch | undefined } | undefined>;
  /** An agent works in the project. */
  isAgentAt: (project: Folder) => boolean;
  /** The project has a copy of its own in the cloud, or no longer one: it is nobody else’s copy any more. `workspaceId`: whose it is now. */
  becomeOwn: (project: Folder, workspaceId?: string) => Promise<void>;
  placeForNew: ProjectMakerParts['placeForNew'];
  recents: Pick<Recents, 'touch'>;
  /** Makes one step of the project's history of what `work` does to these files, once nobody else writes there. */
  asOneStep: (project: Folder, paths: ProjectPath[], work: () => Promise<void>) => Promise<unknown>;
  /** Nothing that these files say is trusted: they are somebody else's. */
  noteReceived: (project: Folder, paths: ProjectPath[]) => Promise<unknown>;
  /** What of the project is somebody else's; nothing where none ever was. */
  receivedIn: (project: Folder) => Promise<ReceivedParts | undefined>;
  /** Serves a folder that is no project, for players to show and nobody to change. Answers its id there. */
  showFolder: (folder: Folder) => string;
  /** Ends that for all folders below this one. */
  hideFolder: (folder: Folder) => void;
  /** The agent's job is over, or nobody knows it. */
  hasJobEnded: (jobId: string) => boolean;
  /** Makes a project of its own of what the folder holds now, which does not sync. */
  copyHere: (project: Folder) => Promise<Folder>;
  /** Files have come from the cloud, with this attempt. */
  noteInstalled: (project: Folder, attempt: { sync_attempt_id: string; entry: string }) => Promise<void>;
  tell: (event: { projectPath: Folder; status: SyncStatus; opening?: CloudOpening }) => void;
}
