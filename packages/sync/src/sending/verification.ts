/*
 * Follows an upload after its files are sent and turns its outcome into the next step of the run.
 * waitForVerification polls until the status is final or the time is over, and settleUpload then
 * acts on what it returned, which may still be unfinished. A completed upload moves the binding
 * forward, a failed or expired one clears the in-flight record, and an unfinished one keeps it for
 * a later look.
 */
import type { SyncFailure } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { isPassing } from '../api/syncApiError.ts';
import type { SyncUpload } from '../api/wire.ts';
import { applyUploadReceipt } from '../engine/remoteState.ts';
import type { StepResult, SyncRun } from '../engine/syncRun.ts';
import { portableFiles } from '../paths/pathPolicy.ts';
import type { SendUnderWay } from '../records.ts';
import { refusedStatus } from '../status/composeStatus.ts';
import { noteUpload } from './beginUpload.ts';

const usualMs = 300_000;
/** After its deadline the service may still answer. */
const graceMs = 120_000;
const [firstPollMs, longestPollMs] = [1000, 15_000];

const isFinal = ({ status }: SyncUpload) => ['completed', 'failed', 'expired'].includes(status);

/** Until the service has looked at all that was sent, or its time for that is over. */
export async function waitForVerification(run: SyncRun, told: SyncUpload): Promise<SyncUpload> {
  const { api, binding, report, signal } = run;
  if (isFinal(told)) return told;
  report({ at: 'finishing' });
  // A missing or unreadable deadline parses to NaN, and the usual five minutes count instead. With
  // the grace this makes seven minutes from now.
  const until = (Date.parse(told.verificationDeadline ?? '') || Date.now() + usualMs) + graceMs;
  let now = told;
  // The pauses grow by half: 1000, 1500, 2250, 3375, 5063, 7595 and 11393 ms, then 15000 from
  // there on.
  for (let pause = firstPollMs; !isFinal(now); pause = Math.min(Math.round(pause * 1.5), longestPollMs)) {
    await wait(pause, undefined, { signal });
    try {
      now = await api.uploadStatus(binding.ownerSpaceId, binding.compositionId, told.uploadId);
      if (binding.inflight) noteUpload(binding.inflight, now);
    } catch (failure) {
      // After a passing failure the last known state stands and the polling goes on, still bound
      // by the time limit.
      if (!isPassing(failure)) throw failure;
    }
    if (Date.now() > until) return now;
  }
  return now;
}

/** Draws the consequence of how an upload stands. */
export async function settleUpload(run: SyncRun, told: SyncUpload): Promise<StepResult> {
  if (told.status === 'completed') {
    run.tally.published = told.result?.publicationOutcome ?? null;
    run.binding = applyUploadReceipt(run.binding, told);
    await run.save();
    return { next: 'check' };
  }
  if (!isFinal(told)) {
    await run.save();
    return told.status === 'verifying' ? { next: 'status', status: { at: 'finishing' } } : { next: 'check' };
  }
  // The record goes first, whatever the reason, so that the next send starts anew rather than
  // taking up a dead upload.
  await dropSend(run);
  if (told.status === 'expired') return failed({ reason: 'upload-expired' });
  const { errorCode: code } = told;
  if (code === 'cancelled') return { next: 'check' };
  // For a project shared by somebody else this is lost access rather than a failed upload, so it
  // gets the same status as a refusal.
  if (code === 'access_revoked' && run.binding.sharedFrom) {
    return {
      next: 'status',
      status: refusedStatus({ kind: 'forbidden', code, retryAfterMs: null }, run.binding, null),
    };
  }
  return failed({ reason: 'upload-failed', code });
}

export const failed = (failure: SyncFailure): StepResult => ({
  next: 'status',
  status: { at: 'failed', failure },
});

export async function dropSend(run: SyncRun): Promise<void> {
  run.binding.inflight = null;
  await run.save();
}

/** The rules for names may have changed since a send was begun. */
export const isPortable = ({ manifest }: SendUnderWay) =>
  portableFiles(manifest.files).length === manifest.files.length;
