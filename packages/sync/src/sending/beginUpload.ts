import { setTimeout as wait } from 'node:timers/promises';
import { isPassing } from '../api/syncApiError.ts';
import type { BegunUpload, SyncUpload } from '../api/wire.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { SendUnderWay } from '../records.ts';

const mostTries = 5;
const firstPauseMs = 1000;
/** Who is to come back later than this tells the person instead. */
const longestPauseMs = 30_000;

/** Before the next try of something that failed for now. */
export const pauseAfter = (tried: number, retryAfterMs: number | null = null, firstMs = firstPauseMs): number =>
  retryAfterMs ?? firstMs * 2 ** (tried - 1);

/**
 * Asks the service for the upload of the send that is written down. Asked again with the same key, also after a crash, it
 * answers the same upload.
 */
export async function beginUpload(run: SyncRun): Promise<BegunUpload> {
  const { api, binding, report, signal } = run;
  const record = binding.inflight;
  if (!record) throw new Error('composition sync: Begin without an in-flight record');
  const { baseSnapshotId, idempotencyKey, manifest, resolvesConflictSnapshotIds, summary } = record;
  const order = { baseSnapshotId, idempotencyKey, manifest, resolvesConflictSnapshotIds, summary };
  for (let tried = 1; ; tried++) {
    try {
      const begun = await api.beginUpload(binding.ownerSpaceId, binding.compositionId, order);
      noteUpload(record, begun);
      await run.save();
      return begun;
    } catch (failure) {
      const isSoon = isPassing(failure) && (failure.details.retryAfterMs ?? 0) <= longestPauseMs;
      if (!isSoon || tried === mostTries) throw failure;
      const { uploadDeadline, verificationDeadline } = record;
      report({ at: 'confirming', uploadDeadline, verificationDeadline });
      await wait(pauseAfter(tried, failure.details.retryAfterMs), undefined, { signal });
    }
  }
}

export function noteUpload(record: SendUnderWay, told: SyncUpload): void {
  const { snapshotId, uploadDeadline, uploadId, verificationDeadline } = told;
  Object.assign(record, { snapshotId, uploadDeadline, uploadId, verificationDeadline });
}
