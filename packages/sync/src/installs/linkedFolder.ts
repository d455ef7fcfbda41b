import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { realpath } from 'node:fs/promises';
import { join } from 'node:path';

/** A file would land elsewhere: a folder on its way is a link, or is spelled otherwise on this disk. */
export class LinkedFolderError extends Error {
  override name = 'LinkedFolderError';
  readonly path: ProjectPath;

  constructor(path: ProjectPath, cause?: unknown) {
    super(`${JSON.stringify(path)} goes through a link`, { cause });
    this.path = path;
  }
}

/** Looks at each folder on the way to these files once. What is not there yet is made later. */
export async function refuseLinkedFolders(project: Folder, paths: readonly ProjectPath[]): Promise<void> {
  const root = await realpath(project);
  const looked = new Map<string, boolean>();
  for (const path of paths) {
    for (let end = path.indexOf('/'); end !== -1; end = path.indexOf('/', end + 1)) {
      const folder = path.slice(0, end);
      const isOwn = looked.get(folder) ?? (await isItself(root, folder));
      looked.set(folder, isOwn);
      if (!isOwn) throw new LinkedFolderError(path);
    }
  }
}

async function isItself(root: Folder, folder: ProjectPath): Promise<boolean> {
  const real = await unlessMissing(realpath(join(root, folder)));
  return real === undefined || real.normalize('NFC') === join(root, folder).normalize('NFC');
}
