import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey, realPathKey } from '@vantora/system/paths/pathKey.ts';
import { readdir, realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { noteVersionFolder } from './versionMoves.ts';
import { readVersionMark, readVersions, writeVersionMark, type VersionsFile } from './versionsFile.ts';

/** A project among its versions. */
export interface FoundVersions {
  /** Main's folder, which has the list. */
  root: Folder;
  versionId: string;
  file: VersionsFile;
}

type Test = (folder: Folder) => Promise<boolean>;

/**
 * Main and the other versions know each other by the names of their folders, and by the name of their family where a folder
 * has got another name without the app: in a file manager, while a drive was away, or right before a crash. All that can
 * come from a stranger, so it counts only for a folder that lies right in a place of the person's projects, and that names
 * the family in turn.
 */
export function createVersionFinder(places: () => readonly Folder[]) {
  const parentsOf = (beside: Folder) => [...new Set([dirname(beside), ...places()])];

  async function named(name: string, beside: Folder): Promise<Folder[]> {
    const found = await Promise.all(
      parentsOf(beside).map(async (parent) => {
        const path = join(parent, name);
        const [truePath, trueParent] = await Promise.all([path, parent].map((one) => realpath(one).catch(() => '')));
        return truePath && pathKey(truePath!) === pathKey(join(trueParent!, name)) ? [path] : [];
      }),
    );
    return found.flat();
  }

  async function only(folders: readonly Folder[], is: Test): Promise<Folder[]> {
    const tests = await Promise.all(folders.map(is));
    return folders.filter((_folder, at) => tests[at]);
  }

  /** Nothing where several could be meant, as when another program has copied one. */
  async function search(name: string, beside: Folder, is: Test): Promise<Folder | undefined> {
    const [known] = await only(await named(name, beside), is);
    if (known !== undefined) return known;
    const all = parentsOf(beside).map(async (parent) => {
      const entries = await readdir(parent, { withFileTypes: true }).catch(() => []);
      return entries.filter((entry) => entry.isDirectory()).map((entry) => join(parent, entry.name));
    });
    const found = await only((await Promise.all(all)).flat(), is);
    return found.length === 1 ? found[0] : undefined;
  }

  /** Nothing while its drive is away. */
  async function folderOf(
    { root, file }: Pick<FoundVersions, 'root' | 'file'>,
    id: string,
  ): Promise<Folder | undefined> {
    if (id === file.tree.versions[0]!.id) return root;
    const name = file.folders[id];
    if (name === undefined) return undefined;
    return search(name, root, async (folder) => {
      const mark = await readVersionMark(folder);
      return mark?.version === id && mark.family === file.family;
    });
  }

  const hasList =
    (family: string): Test =>
    async (folder) =>
      (await readVersions(folder))?.family === family;

  async function asVersion(project: Folder): Promise<FoundVersions | undefined> {
    const mark = await readVersionMark(project);
    if (!mark) return undefined;
    const { family, root: name, version: versionId } = mark;
    const root = await search(name, project, hasList(family));
    const file = root === undefined ? undefined : await readVersions(root);
    if (root === undefined || !file?.tree.versions.some(({ id }) => id === versionId)) return undefined;
    const own = await folderOf({ root, file }, versionId);
    if (own === undefined || realPathKey(own) !== realPathKey(project)) return undefined; // a copy, or one removed before
    if (file.folders[versionId] !== basename(project)) await noteVersionFolder(root, versionId, project);
    if (name !== basename(root)) await writeVersionMark(project, { ...mark, root: basename(root) });
    return { root, versionId, file };
  }

  async function asMain(project: Folder): Promise<FoundVersions | undefined> {
    const file = await readVersions(project);
    if (!file) return undefined;
    const { id } = file.tree.versions[0]!;
    const name = file.folders[id];
    const isCopy =
      name !== undefined &&
      name !== basename(project) &&
      (await only(await named(name, project), hasList(file.family))).length > 0;
    return isCopy ? undefined : { root: project, versionId: id, file };
  }

  return {
    folderOf,

    /** Nothing for a project without versions. One whose Main was thrown away can have versions of its own. */
    find: async (project: Folder): Promise<FoundVersions | undefined> =>
      (await asVersion(project)) ?? (await asMain(project)),
  };
}
