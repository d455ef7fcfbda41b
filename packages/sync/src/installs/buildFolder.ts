import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { portableFiles } from '../paths/pathPolicy.ts';
import type { SyncedFile } from '../records.ts';
import { place } from './applyInstall.ts';

/**
 * Fills an empty folder with a version whose contents lie ready, each under its digest. The service may hold more than
 * may lie in a project: hidden files could have other programs run what somebody else has written.
 */
export async function buildFolder(version: readonly SyncedFile[], staging: Folder, folder: Folder): Promise<void> {
  const files = portableFiles(version);
  const usesLeft = new Map<string, number>();
  for (const { sha256 } of files) usesLeft.set(sha256, (usesLeft.get(sha256) ?? 0) + 1);
  for (const { path, sha256 } of files) {
    const left = usesLeft.get(sha256)! - 1;
    usesLeft.set(sha256, left);
    const target = join(folder, path);
    await mkdir(dirname(target), { recursive: true });
    await place(join(staging, sha256), target, left === 0);
  }
}
