import type { Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { readVersionMark, readVersions, type VersionsFile } from './versionsFile.ts';

/** A project among its versions. */
export interface FoundVersions {
  /** Main's folder, which has the list. */
  root: Folder;
  versionId: string;
  file: VersionsFile;
}

/**
 * Main and the other versions know each other by the names of their folders. A name can come from a stranger, so it counts
 * only for a folder that lies right in a place of the person's projects, and that names the other one in turn.
 */
export function createVersionFinder(places: () => readonly Folder[]) {
  async function named(name: string, beside: Folder): Promise<Folder[]> {
    const parents = [...new Set([dirname(beside), ...places()])];
    const found = await Promise.all(
      parents.map(async (parent) => {
        const path = join(parent, name);
        const [truePath, trueParent] = await Promise.all([path, parent].map((one) => realpath(one).catch(() => '')));
        return truePath && pathKey(truePath!) === pathKey(join(trueParent!, name)) ? [path] : [];
      }),
    );
    return found.flat();
  }

  /** Nothing while its drive is away. */
  async function folderOf(
    { root, file }: Pick<FoundVersions, 'root' | 'file'>,
    id: string,
  ): Promise<Folder | undefined> {
    if (id === file.tree.versions[0]!.id) return root;
    const name = file.folders[id];
    for (const folder of name === undefined ? [] : await named(name, root)) {
      const mark = await readVersionMark(folder);
      if (mark?.version === id && mark.root === basename(root)) return folder;
    }
    return undefined;
  }

  return {
    folderOf,

    /** Nothing for a project without versions. `name`: what the others know its folder by, where it has just moved. */
    async find(project: Folder, name = basename(project)): Promise<FoundVersions | undefined> {
      const mark = await readVersionMark(project);
      if (!mark) {
        const file = await readVersions(project);
        const main = file?.tree.versions[0]!.id;
        const isMain = main !== undefined && file!.folders[main] === name;
        return isMain ? { root: project, versionId: main, file: file! } : undefined;
      }
      for (const root of await named(mark.root, project)) {
        const file = await readVersions(root);
        const isNamed = file?.folders[mark.version] === name;
        if (isNamed && file.tree.versions.some(({ id }) => id === mark.version)) {
          return { root, versionId: mark.version, file };
        }
      }
      return undefined;
    },
  };
}
