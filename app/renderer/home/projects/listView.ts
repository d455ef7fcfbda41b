import type { ProjectGroup, ProjectSort } from '@vantora/studio-contracts/projects/homeList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { persist } from 'zustand/middleware';
import type { PathKeyed } from '../../frame/project/renames.ts';

export type ListSection = 'pinned' | 'projects';

interface KeptView {
  sort: ProjectSort;
  /** In the order in which they are drawn and offered. A project is in one of them at most. */
  folders: ProjectGroup[];
  /** Sections that the person has folded. */
  shut: ListSection[];
  /** Projects found on this computer are not listed beside Home. */
  foundHidden: boolean;
}

interface ListView extends KeptView {
  archivedShown: boolean;
  /** The grid of all projects lies over Home. */
  gridOpen: boolean;
  /** The folder whose name is being typed. `fresh`: it was just made, and goes again if it gets no name. */
  naming: { id: string; fresh: boolean } | null;
  /** Folders that show all their projects. */
  showingAll: string[];
}

/** How the person sees their projects, beside Home and in the grid of all alike. */
export const useListView = create<ListView>()(
  persist(
    (): ListView => ({
      sort: { by: 'recent', custom: [] },
      folders: [],
      shut: [],
      foundHidden: false,
      archivedShown: false,
      gridOpen: false,
      naming: null,
      showingAll: [],
    }),
    {
      name: 'vna-project-list',
      partialize: ({ sort, folders, shut, foundHidden }): KeptView => ({ sort, folders, shut, foundHidden }),
    },
  ),
);

const { getState: view, setState: setView } = useListView;

export function sortBy(by: ProjectSort['by']): void {
  setView(({ sort }) => ({ sort: { ...sort, by } }));
}

/** Puts a project before another one, in the order as it is shown now; this order is then the person's own. */
export function placeBefore(moved: Folder, other: Folder, shown: readonly Folder[]): void {
  if (moved === other) return;
  const rest = shown.filter((path) => path !== moved);
  rest.splice(rest.indexOf(other), 0, moved);
  setView({ sort: { by: 'custom', custom: rest } });
}

export function toggleSection(section: ListSection): void {
  setView(({ shut }) => ({ shut: toggled(shut, section) }));
}

export function toggleShowingAll(id: string): void {
  setView(({ showingAll }) => ({ showingAll: toggled(showingAll, id) }));
}

export const folderOf = (path: Folder): ProjectGroup | undefined =>
  view().folders.find(({ paths }) => paths.includes(path));

/** `folder`: null takes the project out of its folder. */
export function putIntoFolder(path: Folder, folder: string | null): void {
  setView(({ folders }) => ({
    folders: folders.map((one) => {
      if (one.id === folder) return one.paths.includes(path) ? one : { ...one, paths: [...one.paths, path] };
      return one.paths.includes(path) ? { ...one, paths: one.paths.filter((own) => own !== path) } : one;
    }),
  }));
}

/** Answers the id of the new folder. */
export function makeFolder(): string {
  const { folders } = view();
  const names = new Set(folders.map(({ name }) => name));
  let name = 'New folder';
  for (let number = 2; names.has(name); number++) name = `New folder ${number}`;
  const id = crypto.randomUUID();
  setView({ folders: [...folders, { id, name, paths: [], open: true }], naming: { id, fresh: true } });
  return id;
}

export function changeFolder(id: string, change: Partial<Pick<ProjectGroup, 'name' | 'open' | 'pinned'>>): void {
  setView(({ folders }) => ({ folders: folders.map((one) => (one.id === id ? { ...one, ...change } : one)) }));
}

/** Its projects are in no folder then. Answers how to bring it back. */
export function deleteFolder(id: string): () => void {
  const { folders } = view();
  const at = folders.findIndex((one) => one.id === id);
  const gone = folders[at];
  setView({ folders: folders.filter((one) => one !== gone) });
  return () => {
    if (!gone || view().folders.some((one) => one.id === id)) return;
    const taken = new Set(view().folders.flatMap(({ paths }) => paths));
    const back = { ...gone, paths: gone.paths.filter((path) => !taken.has(path)) };
    setView({ folders: view().folders.toSpliced(at, 0, back) });
  };
}

/** Folders and the person's own order go along when a project's folder moves. */
export const listViewByPath: PathKeyed = {
  move: (from, { path }) => replacePath(from, [path]),
  free: (path) => replacePath(path, []),
};

function replacePath(old: Folder, by: Folder[]) {
  const { folders, sort } = view();
  if (![sort.custom, ...folders.map(({ paths }) => paths)].some((paths) => paths.includes(old))) return;
  const replaced = (paths: Folder[]) => paths.flatMap((path) => (path === old ? by : path));
  setView({
    folders: folders.map((one) => ({ ...one, paths: replaced(one.paths) })),
    sort: { ...sort, custom: replaced(sort.custom) },
  });
}

function toggled<Item>(list: Item[], item: Item): Item[] {
  return list.includes(item) ? list.filter((one) => one !== item) : [...list, item];
}
