import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { isLockHeld, withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { join } from 'node:path';
import { sideFolder } from './projectFiles.ts';

/**
 * Nobody else's copy of the app writes to the project meanwhile, on this computer or another that shares the drive: what a
 * write compares with is still there when it takes its place. Inside a history's turn, never around it.
 */
export const withProjectLock = async <Result>(project: Folder, work: () => Promise<Result>): Promise<Result> =>
  withLockFile(join(await mkdirInside(project, sideFolder), 'write.lock'), work);

export const isProjectLocked = (project: Folder): Promise<boolean> =>
  isLockHeld(join(project, sideFolder, 'write.lock'));
