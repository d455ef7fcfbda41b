import type { Folder } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { SyncedFile } from '../records.ts';
import { eachAtOnce } from './eachAtOnce.ts';

const largestBytes = 256 * 1024;
const mostFiles = 500;
const mostAtOnce = 8;

/** Files as they were captured, each under its digest. */
export interface HeldPages {
  fileOf: (file: SyncedFile) => string;
  letGo: () => Promise<void>;
}

/**
 * People go on editing while a version is sent, and a page that has changed since it was captured would end the send. So
 * what is small and new is put aside first.
 */
export async function holdPages(
  { folder, project }: Record<'folder' | 'project', Folder>,
  files: readonly SyncedFile[],
  signal: AbortSignal,
): Promise<HeldPages> {
  const letGo = () => rm(folder, { recursive: true, force: true });
  await letGo();
  await mkdir(folder, { recursive: true });
  const held = new Set<string>();
  const small = files.filter(({ size }) => size <= largestBytes).toSorted((one, other) => one.size - other.size);
  await eachAtOnce(small.slice(0, mostFiles), mostAtOnce, signal, async ({ path, sha256 }) => {
    if (held.has(sha256)) return;
    held.add(sha256);
    // Then it is sent from where it lies.
    await cloneFile(join(project, path), join(folder, sha256)).catch(() => held.delete(sha256));
  });
  return {
    fileOf: ({ path, sha256 }) => (held.has(sha256) ? join(folder, sha256) : join(project, path)),
    letGo,
  };
}
