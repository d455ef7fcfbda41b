import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { replaceUnder } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { link, lstat, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { freeNames } from './freeNames.ts';

/**
 * Gives a file that lies on the project's disk its place, under the wanted name or the first that is free. Nothing when
 * the names have run out.
 */
export async function placeFree(project: Folder, wanted: ProjectPath, file: string): Promise<ProjectPath | undefined> {
  for (const path of freeNames(wanted.normalize('NFC'))) {
    // Without hard links, as on many memory sticks, a name is looked at and taken in two steps, and its case is ignored.
    if (await withFileLock(join(project, path.toLowerCase()), () => take(project, path, file))) return path;
  }
  return undefined;
}

async function take(project: Folder, path: ProjectPath, file: string): Promise<boolean> {
  if (await unlessMissing(lstat(join(project, path)))) return false;
  try {
    // Without hard links the file itself goes.
    const put = (temporary: string) => link(file, temporary).catch(() => rename(file, temporary));
    await replaceUnder(project, path, put, { exclusive: true });
    return true;
  } catch (failure) {
    if (codeOf(failure) !== 'EEXIST') throw failure;
    return false;
  }
}
