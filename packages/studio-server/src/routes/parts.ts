import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '../files/projectWrites.ts';

export interface ServedProject {
  id: string;
  dir: Folder;
  title: string;
}

/** What the host gives the routes; projects are reached through it alone. */
export interface StudioParts {
  listProjects: () => Promise<unknown[]>;
  findProject: (id: string) => Promise<ServedProject | undefined>;
  /** The word for what keeps a project from being changed just now: "moved", "renamed". */
  heldAs?: (project: Folder) => string | undefined;
  /** An agent in a terminal is not told of other changes, and would write over them. */
  terminalRunActive?: (project: Folder) => boolean;
  writes: ProjectWrites;
  /** A file or folder has a new name. Never fails. */
  onMoved?: (project: Folder, from: ProjectPath, to: ProjectPath) => Promise<void>;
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
