import type { Folder } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { existsSync } from 'node:fs';
import { mkdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { SyncRun } from '../engine/syncRun.ts';
import { fillStaging } from '../getting/fillStaging.ts';
import { portableFiles } from '../paths/pathPolicy.ts';
import type { SyncedFile, SyncSnapshot } from '../records.ts';

interface Copying {
  id: string;
  /** Of the comparison. */
  session: Folder;
  local: readonly SyncedFile[];
  /** One that is whole already serves again. */
  keep: boolean;
}

/** Whether an id, from a page or the service, is the name of one folder and no way elsewhere. */
export const namesFolder = (id: string): boolean => /^[\w-][\w.-]{0,127}$/.test(id);

/** Puts one version from the cloud into a folder of its own. */
export async function copyVersion(run: SyncRun, { id, keep, local, session }: Copying) {
  const { compositionId, ownerSpaceId } = run.binding;
  const folder = join(session, id);
  const isWhole = `${folder}.whole`;
  const snapshot = await run.api.getSnapshot(ownerSpaceId, compositionId, id, { manifest: true });
  if (keep && existsSync(isWhole)) return { folder, snapshot };
  await removeCopy(folder);
  const staging = `${folder}.staging`;
  const files = portableFiles(snapshot.manifest!.document.files);
  try {
    const here = { project: run.binding.projectPath, files: local };
    await fillStaging(run, { snapshotId: id, files, local: here, staging });
    await placeFiles(files, staging, folder);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
  await writeFile(isWhole, '');
  return { folder, snapshot };
}

export async function removeCopy(folder: Folder): Promise<void> {
  for (const path of [`${folder}.whole`, `${folder}.staging`, folder]) await rm(path, { recursive: true, force: true });
}

/** A content that no other file needs moves: it is not copied. */
async function placeFiles(files: readonly SyncedFile[], staging: Folder, folder: Folder): Promise<void> {
  const usesLeft = new Map<string, number>();
  for (const { sha256 } of files) usesLeft.set(sha256, (usesLeft.get(sha256) ?? 0) + 1);
  await mkdir(folder, { recursive: true });
  for (const { path, sha256 } of files) {
    const left = usesLeft.get(sha256)! - 1;
    usesLeft.set(sha256, left);
    const target = join(folder, path);
    await mkdir(dirname(target), { recursive: true });
    await (left === 0 ? rename : cloneFile)(join(staging, sha256), target);
  }
}

/** What both sides began from, as far as the service knows it. */
export function startOf(
  { binding }: Pick<SyncRun, 'binding'>,
  [other, ...conflicts]: readonly SyncSnapshot[],
): string | null {
  const own = conflicts.find(({ id }) => binding.savedHere.includes(id));
  const asked = [other, ...conflicts].map((one) => one?.id);
  // Where the other version is itself a conflict, the folder stands on the latest.
  const isLatest = other?.publicationOutcome === 'published';
  const start = own?.baseSnapshotId ?? (isLatest ? binding.base?.snapshotId : other?.baseSnapshotId);
  return start && !asked.includes(start) ? start : null;
}
