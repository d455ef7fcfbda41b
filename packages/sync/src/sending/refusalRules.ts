/*
 * Wraps a step so that a refusal by the service ends in a status and not in an exception. Before
 * the status is composed, `statusAfter` drops a send that cannot succeed and forgets cached limits
 * or spaces that the refusal has shown to be outdated. Other errors pass through unchanged.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { SyncApiError, toldRefusal } from '../api/syncApiError.ts';
import { overLimit } from '../capture/limits.ts';
import type { EngineCore } from '../engine/engineCore.ts';
import type { Step, SyncRun } from '../engine/syncRun.ts';
import { canonicalText } from '../manifest.ts';
import { isAccessChanged, refusedStatus } from '../status/composeStatus.ts';
import { dropSend } from './verification.ts';

type RuleParts = Pick<EngineCore, 'reads' | 'store'>;

/** Runs a step; a refusal of the service becomes the status that explains it. */
export const withRefusalRules =
  (parts: RuleParts, step: Step): Step =>
  async (run) => {
    try {
      return await step(run);
    } catch (failure) {
      // Once the run is aborted even a refusal is thrown on, so no record is dropped and no status
      // made for it.
      if (!(failure instanceof SyncApiError) || run.signal.aborted) throw failure;
      return { next: 'status', status: await statusAfter(run, failure, parts) };
    }
  };

async function statusAfter(run: SyncRun, failure: SyncApiError, { reads, store }: RuleParts): Promise<SyncStatus> {
  const { details, kind } = failure;
  const { account, backend } = run.key;
  const { inflight, ownerSpaceId: space, sharedFrom } = run.binding;
  // `inflight` was taken from the binding beforehand, so its manifest can still be measured below
  // after the send is dropped.
  if (inflight && endsSend(failure, inflight.uploadId)) await dropSend(run);
  if (kind === 'not-enabled' || kind === 'byok')
    await store.noteRefusal(backend, account, space, { kind, at: Date.now() });
  if (kind === 'limit-reached' || kind === 'too-large') reads.forgetLimits(run.key, space);
  if (isAccessChanged(kind) && !sharedFrom) reads.forgetSpaces();
  if (kind === 'too-large' && inflight && !sharedFrom) {
    // The limits were forgotten just above, so this does not answer from the ones that let the
    // send through. If the files fit these limits too, the general refusal is shown.
    const limits = await reads.limits(run.key, space);
    const { files } = inflight.manifest;
    const tooBig = limits && overLimit(files, Buffer.byteLength(canonicalText({ files })), limits.push);
    if (tooBig) return { at: 'off', reason: 'too-big', tooBig };
    console.warn('[sync] send refused as too large within the limits read:', details.requestId);
  } else if (kind !== 'offline') console.warn('[sync] send refused:', toldRefusal(failure));
  return refusedStatus({ kind, code: details.code, retryAfterMs: details.retryAfterMs }, run.binding, null);
}

/** What the service turns down for good would be turned down again. A send that it may have published stays written down. */
function endsSend({ details, kind }: SyncApiError, uploadId: string | null): boolean {
  if (kind === 'too-large' || kind === 'composition-not-found') return true;
  // Without an upload id, a 422 ends the send, but a 503 keeps the record for another try. With an
  // id, the send is kept in both cases.
  return kind === 'server' && uploadId === null && details.status >= 400 && details.status < 500;
}
