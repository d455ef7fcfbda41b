import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export interface MediaFolder {
  /** '' is the project's own folder. */
  path: ProjectPath;
  label: string;
  /** Of all files below it. */
  count: number;
  folders: MediaFolder[];
  files: ListedMedia[];
}

/** Folders stand in the order of their first file, those without files after them. `known` has the empty ones too. */
export function buildMediaTree(items: readonly ListedMedia[], known: readonly ProjectPath[]): MediaFolder {
  const root: MediaFolder = { path: '', label: '', count: 0, folders: [], files: [] };
  const byPath = new Map([['', root]]);

  function folderAt(path: ProjectPath): MediaFolder {
    const before = byPath.get(path);
    if (before) return before;
    const label = path.slice(path.lastIndexOf('/') + 1);
    const folder: MediaFolder = { path, label, count: 0, folders: [], files: [] };
    byPath.set(path, folder);
    folderAt(parentOf(path)).folders.push(folder);
    return folder;
  }

  for (const item of items) {
    const parent = parentOf(item.path);
    folderAt(parent).files.push(item);
    for (const path of [parent, ...foldersAround(parent)]) byPath.get(path)!.count++;
  }
  for (const path of known) folderAt(path);
  return root;
}

export type MediaRow =
  | { kind: 'folder'; id: ProjectPath; folder: MediaFolder; open: boolean; depth: number }
  | { kind: 'file'; id: ProjectPath; item: ListedMedia; depth: number }
  /** Where a new folder gets its name. No path has an ending slash. */
  | { kind: 'draft'; id: string; parent: ProjectPath; depth: number };

/** What is in sight of the tree, from top to bottom. `draftIn`: the folder that gets a new one. */
export function listRows(root: MediaFolder, open: ReadonlySet<ProjectPath>, draftIn: ProjectPath | null): MediaRow[] {
  const rows: MediaRow[] = [];
  const walk = ({ files, folders, path }: MediaFolder, depth: number) => {
    if (draftIn === path) rows.push({ kind: 'draft', id: `${path}/`, parent: path, depth });
    for (const folder of folders) {
      const isOpen = open.has(folder.path);
      rows.push({ kind: 'folder', id: folder.path, folder, open: isOpen, depth });
      if (isOpen) walk(folder, depth + 1);
    }
    for (const item of files) rows.push({ kind: 'file', id: item.path, item, depth });
  };
  walk(root, 0);
  return rows;
}

export function parentOf(path: ProjectPath): ProjectPath {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

/** The folders that hold a file or folder, from the nearest to the project's own, ''. */
export function foldersAround(path: ProjectPath): ProjectPath[] {
  const around: ProjectPath[] = [];
  for (let folder = path; folder !== '';) around.push((folder = parentOf(folder)));
  return around;
}
