/*
 * Changes Main's list of versions when a version's folder gets another name or goes away. Both
 * changes take one path: lock the list, read it, write back a changed copy.
 */
import { withoutVersion } from '@vantora/studio-contracts/podcast/versionTree.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { basename, join } from 'node:path';
import { records } from '../projectPaths.ts';
import { readVersions, type VersionsFile, writeVersions } from './versionsFile.ts';

const changeList = (root: Folder, change: (file: VersionsFile) => Omit<VersionsFile, 'schema'>) =>
  withFileLock(join(root, records.versions), async () => {
    // Read only once the lock is held, so that no change made meanwhile is lost; a root without a
    // list gets none.
    const file = await readVersions(root);
    if (file) await writeVersions(root, change(file));
  });

/** The person has thrown a version away, in its column or on Home. */
export const forgetVersion = (root: Folder, versionId: string): Promise<void> =>
  changeList(root, (file) => {
    // The entries under this id go together with the version, so no folder or owed piece stays
    // behind for it.
    const { [versionId]: _folder, ...folders } = file.folders;
    const { [versionId]: _owed, ...pending } = file.pending;
    return { ...file, tree: withoutVersion(file.tree, versionId), folders, pending };
  });

/** A version's folder has another name now. */
export const noteVersionFolder = (root: Folder, versionId: string, folder: Folder): Promise<void> =>
  changeList(root, (file) => ({ ...file, folders: { ...file.folders, [versionId]: basename(folder) } }));
