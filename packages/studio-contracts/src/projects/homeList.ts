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

/** How the person has put their projects in order. Every window and tab shows the same. */
export interface ListOrder {
  sort: ProjectSort;
  folders: ProjectGroup[];
}

/** From a file or a page; undefined for what is no order at all. A project stays in the first folder that names it. */
export function readListOrder(value: unknown): ListOrder | undefined {
  const { folders, sort } = (value ?? {}) as Partial<Record<keyof ListOrder, unknown>>;
  if (!Array.isArray(folders) || typeof sort !== 'object' || sort === null) return undefined;
  const { by, custom } = sort as Partial<ProjectSort>;
  const taken = new Set<Folder>();
  return {
    sort: { by: PROJECT_SORTS.find((one) => one === by) ?? 'recent', custom: texts(custom) },
    folders: folders.flatMap((folder: Partial<ProjectGroup> | null) => {
      const { id, name, open, paths, pinned } = folder ?? {};
      if (typeof id !== 'string' || typeof name !== 'string') return [];
      const own = texts(paths).filter((path) => !taken.has(path) && taken.add(path));
      return { id, name, paths: own, ...(pinned === true && { pinned }), ...(open === true && { open }) };
    }),
  };
}

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : [];
