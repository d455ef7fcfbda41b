import { SyncApiError, isPassing } from '../api/syncApiError.ts';
import type { StepResult, SyncRun } from '../engine/syncRun.ts';
import { beginUpload } from './beginUpload.ts';
import { dropSend, isPortable, settleUpload, waitForVerification } from './verification.ts';

const done: StepResult = { next: 'check' };

/** Gives up what a binding has under way. It may have arrived already: then that counts. */
export async function cancelUpload(run: SyncRun): Promise<StepResult> {
  const record = run.binding.inflight;
  if (!record) return done;
  if (record.uploadId === null) {
    if (!isPortable(record)) {
      await dropSend(run);
      return done;
    }
    // Only the service knows whether it has heard of it.
    await beginUpload(run).catch((failure: unknown) => {
      if (!(failure instanceof SyncApiError) || isPassing(failure)) throw failure;
    });
  }
  if (record.uploadId === null) {
    await dropSend(run);
    return done;
  }
  const { compositionId, ownerSpaceId } = run.binding;
  try {
    return await settleUpload(run, await run.api.cancelUpload(ownerSpaceId, compositionId, record.uploadId));
  } catch (failure) {
    if (!(failure instanceof SyncApiError) || failure.kind !== 'upload-not-pending') throw failure;
    return settleUpload(run, await run.api.uploadStatus(ownerSpaceId, compositionId, record.uploadId));
  }
}

/** Asks once more how a send has ended that the service was still looking at. */
export async function confirmUpload(run: SyncRun): Promise<StepResult> {
  const { compositionId, inflight, ownerSpaceId } = run.binding;
  if (!inflight?.uploadId) return done;
  try {
    const told = await run.api.uploadStatus(ownerSpaceId, compositionId, inflight.uploadId);
    if (told.status !== 'verifying') return done;
    const now = await run.stage('confirm', () => waitForVerification(run, told));
    if (now.status !== 'failed' && now.status !== 'expired') return await settleUpload(run, now);
    await dropSend(run);
    return done;
  } catch (failure) {
    if (!isPassing(failure)) throw failure;
    return { next: 'status', status: { at: 'finishing' } };
  }
}
