import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';

export interface ServedProject {
  id: string;
  dir: Folder;
}

/** What the host gives the routes; projects are reached through it alone. */
export interface StudioParts {
  listProjects: () => Promise<unknown[]>;
  findProject: (id: string) => Promise<ServedProject | undefined>;
  /** The sentence on what keeps a project from being changed just now. */
  whyLocked?: (project: Folder) => string | undefined;
  writes: ProjectWrites;
  /** A file or folder has a new name. Never fails. */
  onMoved?: (project: Folder, from: ProjectPath, to: ProjectPath) => Promise<void>;
  /** A media file has arrived: what its first showing needs is begun. Never fails. */
  prepareMedia?: (project: Folder, path: ProjectPath) => void;
  /** Streams a project's file with byte ranges; nothing when there is none. */
  serveFile: (
    request: Request,
    project: Folder,
    path: ProjectPath,
    headers: Record<string, string>,
  ) => Promise<Response | undefined>;
  /** Failures that answer no request. */
  onError: (failure: unknown) => void;
}
