import { withoutVersion } from '@vantora/studio-contracts/podcast/versionTree.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { basename, join } from 'node:path';
import { records } from '../projectPaths.ts';
import type { FoundVersions } from './findVersions.ts';
import { readVersionMark, readVersions, writeVersionMark, writeVersions } from './versionsFile.ts';

/** The person has thrown a version away, in its column or on Home. */
export async function forgetVersion(root: Folder, versionId: string): Promise<void> {
  await withFileLock(join(root, records.versions), async () => {
    const file = await readVersions(root);
    if (!file) return;
    const { [versionId]: _folder, ...folders } = file.folders;
    const { [versionId]: _owed, ...pending } = file.pending;
    await writeVersions(root, { tree: withoutVersion(file.tree, versionId), folders, pending });
  });
}

/** A version's folder has another name now; `found`: as it was before. */
export async function followVersion(
  from: Folder,
  at: Folder,
  { root, file, versionId }: FoundVersions,
  folderOf: (found: Pick<FoundVersions, 'root' | 'file'>, id: string) => Promise<Folder | undefined>,
): Promise<void> {
  const now = root === from ? at : root;
  await withFileLock(join(now, records.versions), async () => {
    const known = await readVersions(now);
    if (known) await writeVersions(now, { ...known, folders: { ...known.folders, [versionId]: basename(at) } });
  });
  for (const { id } of root === from ? file.tree.versions.slice(1) : []) {
    const folder = await folderOf({ root, file }, id);
    const mark = folder && (await readVersionMark(folder));
    if (mark) await writeVersionMark(folder, { ...mark, root: basename(at) });
  }
}
