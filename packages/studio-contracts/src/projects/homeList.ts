import type { Folder } from '../units.ts';

export const PROJECT_SORTS = ['recent', 'edited', 'created', 'name', 'custom'] as const;

export interface ProjectSort {
  by: (typeof PROJECT_SORTS)[number];
  /** The person's own order, by project folder. */
  custom: Folder[];
}

/** A folder of the project list: a group of the person's, not a folder on disk. */
export interface ProjectGroup {
  id: string;
  name: string;
  paths: Folder[];
  pinned?: boolean;
  open?: boolean;
}
