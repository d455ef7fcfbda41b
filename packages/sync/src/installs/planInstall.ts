import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { isDerived } from '@vantora/studio-server/files/projectFiles.ts';
import { portableFiles } from '../paths/pathPolicy.ts';
import { comparisonKey } from '../paths/unicode.ts';
import type { Blob, SyncedFile } from '../records.ts';

export interface PlannedRemoval {
  path: ProjectPath;
  /** What lay there when the plan was made: whatever else lies there by then stays. */
  before: Blob | null;
}

export interface PlannedWrite extends SyncedFile, PlannedRemoval {}

export interface InstallPlan {
  removes: PlannedRemoval[];
  writes: PlannedWrite[];
  /** The person's own files, which would be lost. */
  blocked: { path: ProjectPath; local: Blob | null }[];
}

interface Versions {
  /** What both sides held last. */
  base: readonly SyncedFile[];
  local: readonly SyncedFile[];
  target: readonly SyncedFile[];
  /** This state of a file is kept elsewhere, and may be replaced. */
  saved?: (path: ProjectPath, local: Blob | null) => boolean;
}

export const sameEntry = (one: Blob | null, other: Blob | null): boolean =>
  one === null || other === null ? one === other : one.sha256 === other.sha256 && one.size === other.size;

const byPath = (files: readonly SyncedFile[]) =>
  new Map(portableFiles(files).map(({ path, sha256, size }) => [path, { sha256, size }]));

/** What makes of a folder the version `target`, without touching what the person has made since `base`. */
export function planInstall({ saved = () => false, ...versions }: Versions): InstallPlan {
  const [base, local, target] = [byPath(versions.base), byPath(versions.local), byPath(versions.target)];
  const plan: InstallPlan = { removes: [], writes: [], blocked: [] };
  for (const path of new Set([...base.keys(), ...target.keys()])) {
    const [before, here, next] = [base, local, target].map((files) => files.get(path) ?? null) as [
      Blob | null,
      Blob | null,
      Blob | null,
    ];
    const isEdited = !sameEntry(here, before);
    if (sameEntry(here, next) || (isEdited && sameEntry(before, next))) continue;
    if (isEdited && !isDerived(path) && !saved(path, here)) plan.blocked.push({ path, local: here });
    else if (next) plan.writes.push({ path, ...next, before: here });
    else plan.removes.push({ path, before: here });
  }
  const untracked = [...local.keys()].filter((path) => !base.has(path) && !target.has(path));
  for (const path of inTheWay(untracked, plan.writes)) plan.blocked.push({ path, local: local.get(path)! });
  return plan;
}

const foldersOf = (path: ProjectPath) =>
  path.split('/').flatMap((_name, at, names) => (at ? [names.slice(0, at).join('/')] : []));

/** Files of the person's that some disk, or every one, would take for a file or a folder of the new version. */
function inTheWay(own: readonly ProjectPath[], writes: readonly PlannedWrite[]): Set<ProjectPath> {
  const files = new Map(own.map((path) => [comparisonKey(path), path]));
  const folders = new Map(
    own.flatMap((path) => foldersOf(path).map((folder) => [comparisonKey(folder), { folder, path }])),
  );
  const found = writes.map(({ path }) => {
    const key = comparisonKey(path);
    const taken = files.get(key) ?? folders.get(key)?.path;
    if (taken !== undefined) return taken;
    for (const folder of foldersOf(path)) {
      const folderKey = comparisonKey(folder);
      const other = folders.get(folderKey);
      const first = files.get(folderKey) ?? (other && other.folder !== folder ? other.path : undefined);
      if (first !== undefined) return first;
    }
    return undefined;
  });
  return new Set(found.filter((path) => path !== undefined));
}
