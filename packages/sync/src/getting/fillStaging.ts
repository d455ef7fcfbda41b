/*
 * Collects the contents of a version in a staging folder, where each file is named by its digest.
 * What lies there already is kept, what the project has is cloned, and `fetchBlobs` brings the
 * rest with addresses that the service signs in batches. Progress is counted over the whole list
 * and told at intervals. The folder has to outlive a failed call for the next one to profit from
 * it, so removing it is left to the caller.
 */
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { existsSync } from 'node:fs';
import { mkdir, rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isPassing, SyncApiError } from '../api/syncApiError.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { Blob, SyncedFile } from '../records.ts';
import { pauseAfter } from '../sending/beginUpload.ts';
import { type BlobAddress, fetchBlobs } from '../transfers/fetchBlobs.ts';

const tellMs = 250;
/**
 * Counted anew for each batch of addresses, with the first try included.
 */
const mostTries = 5;

/** The service signs addresses for another version than the one that was asked for. */
export class SnapshotChanged extends Error {}

interface Filling extends Pick<SyncRun, 'api' | 'report' | 'signal'> {
  binding: Pick<SyncRun['binding'], 'compositionId' | 'ownerSpaceId'>;
}

interface Wanted {
  snapshotId: string;
  files: readonly Blob[];
  /** What the project has already need not be fetched. */
  local?: { project: Folder; files: readonly SyncedFile[] };
  staging: Folder;
}

/** Brings all contents that a version needs into a folder, each under its digest. */
export async function fillStaging(
  run: Filling,
  { files, local, snapshotId, staging }: Wanted,
): Promise<TransferProgress> {
  const { signal } = run;
  // Equal contents count once, and the smallest come first. Two files of 4 bytes with one digest
  // and another of 26 make `filesTotal` 2 and `bytesTotal` 30.
  const wanted = [...new Map(files.map(({ sha256, size }) => [sha256, { sha256, size }])).values()].toSorted(
    (one, other) => one.size - other.size,
  );
  const bytesTotal = wanted.reduce((sum, { size }) => sum + size, 0);
  const progress: TransferProgress = { bytesDone: 0, bytesTotal, filesDone: 0, filesTotal: wanted.length };
  await mkdir(staging, { recursive: true });
  // Contents left by an earlier call need no more room, so the check below asks for the others
  // only.
  const missing = wanted.filter(({ sha256 }) => !existsSync(join(staging, sha256)));
  await refuseWithoutRoom(
    staging,
    missing.reduce((sum, { size }) => sum + size, 0),
  );

  const here = new Map(local?.files.map(({ path, sha256 }) => [sha256, join(local.project, path)]));
  for (const { sha256 } of wanted) {
    const path = here.get(sha256);
    // A clone that fails may leave part of a file, which would then pass for finished contents
    // under this digest. That is why the target is removed again.
    const target = join(staging, sha256);
    // It may have changed since it was looked at; then it is fetched after all.
    if (path !== undefined && !existsSync(target))
      await cloneFile(path, target).catch(() => rm(target, { force: true }));
    signal.throwIfAborted();
  }

  let toldAt = -Infinity;
  // The default is worked out at each call. After a report at 1000 ms, one at 1100 is dropped and
  // one at 1250 goes out; the start value lets the first through.
  const tell = (isDue = performance.now() - toldAt >= tellMs) => {
    if (!isDue) return;
    toldAt = performance.now();
    // A copy is handed over, as the counters go on changing.
    run.report({ at: 'getting', progress: { ...progress } });
  };
  tell();
  await fetchBlobs(wanted, {
    folder: staging,
    signal,
    ask: createSigning(run, snapshotId),
    onBytes(bytes) {
      progress.bytesDone += bytes;
      tell();
    },
    onFile() {
      progress.filesDone++;
      tell();
    },
  });
  // The last counts may fall within the interval, so this report is forced.
  tell(true);
  return progress;
}

/** Addresses of a version's contents. All of one fetching are for the same version, whatever is published meanwhile. */
function createSigning({ api, binding, signal }: Filling, snapshotId: string) {
  let held: string | undefined;
  return async (sha256s: string[]): Promise<BlobAddress[]> => {
    for (let tried = 1; ; tried++) {
      // The first batch names the version, and later ones carry the token of the grant before,
      // which ties them to the same version.
      const from = held === undefined ? { snapshotId } : { continuationToken: held };
      try {
        const grant = await api.downloadUrls(binding.ownerSpaceId, binding.compositionId, from, sha256s);
        if (grant.snapshotId !== snapshotId) throw new SnapshotChanged();
        held = grant.continuationToken;
        return grant.urls;
      } catch (failure) {
        if (!isPassing(failure) || tried === mostTries) throw failure;
        // A pause that the service asks for is passed on to `pauseAfter`. The wait itself ends at
        // once when the operation is aborted.
        const after = failure instanceof SyncApiError ? failure.details.retryAfterMs : null;
        await wait(pauseAfter(tried, after), undefined, { signal });
      }
    }
  };
}

async function refuseWithoutRoom(folder: Folder, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  // With 1000 free blocks of 4096 bytes there is room for 4,096,000; a need of 5,000,000 lacks
  // 904,000. An exact fit passes, and the message rounds up so that it does not ask for too
  // little.
  const lacks = bytes - bavail * bsize;
  if (lacks <= 0) return;
  throw new Refusal(`There isn’t enough room for this project. Free up ${fileSize(lacks, Math.ceil)}, then try again.`);
}
