/*
 * Carries a project's folder to the cloud as a new version, or finishes a send that was written
 * down earlier. The folder is captured first, and its new small files are put aside so that later
 * edits do not disturb the send. `resume` then settles any earlier record, and only if that leaves
 * nothing to go on with does `beginAnew` write a new one. Uploading, submitting and waiting for
 * verification follow. `run.binding.inflight` is the shared state that lets a later run pick up
 * where this one stopped.
 */
import type { SendOptions } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { SyncApiError } from '../api/syncApiError.ts';
import type { BegunUpload } from '../api/wire.ts';
import { bindingId } from '../bindings/bindingStore.ts';
import { ensureComposition } from '../engine/remoteState.ts';
import type { SyncHost } from '../engine/syncHost.ts';
import type { StepResult, SyncRun } from '../engine/syncRun.ts';
import type { CheckedManifest } from '../records.ts';
import { writeReceivedMark } from '../receivedMark.ts';
import { writeStoryboardBoard } from '../storyboard/storyboardBoard.ts';
import { SyncTransferError } from '../transfers/syncTransferError.ts';
import { beginUpload } from './beginUpload.ts';
import { cancelUpload } from './cancelUpload.ts';
import { type CaptureParts, captureQuiet, refusedCapture } from './captureWait.ts';
import { type HeldPages, holdPages } from './holdPages.ts';
import { PartsForgotten } from './sendInParts.ts';
import { type SendPlan, isSameSend, newSend, planSend } from './sendPlan.ts';
import { uploadFiles } from './uploadFiles.ts';
import { dropSend, failed, isPortable, settleUpload, waitForVerification } from './verification.ts';

export interface Sending extends CaptureParts {
  /** Where sync keeps what is under way. */
  syncFolder: Folder;
  title: () => Promise<string>;
  receivedIn: SyncHost['receivedIn'];
}

/** Makes of a folder as it is now a new version in the cloud, or brings one there that was begun earlier. */
export async function sendFolder(run: SyncRun, options: SendOptions, parts: Sending): Promise<StepResult> {
  // Runs again for each repeated look, so the board and the mark are written before the files are
  // read each time. A board that cannot be written is only noted, whereas a mark that cannot be
  // written ends the capture.
  const captureBound: Sending['captureBound'] = async (binding, signal) => {
    const { projectPath } = binding;
    await writeStoryboardBoard(projectPath).catch((failure: unknown) => noteError(failure, 'storyboardBoard'));
    await writeReceivedMark(projectPath, await parts.receivedIn(projectPath));
    return parts.captureBound(binding, signal);
  };
  const captured = await run.stage('capture', () => captureQuiet(run, { ...parts, captureBound }));
  if (captured.at !== 'captured') return refusedCapture(captured);
  const { manifest } = captured;
  const { base, inflight } = run.binding;
  run.tally.resolving = Boolean(options.resolvesConflictSnapshotIds?.length);
  // The same content as the base needs no send. A send under way must still be settled, though,
  // and one that resolves conflicts is made even when no file differs.
  if (!inflight && !run.tally.resolving && base?.manifestSha256 === manifest.sha256) return { next: 'check' };
  // Without a base the set is empty, and all files count as new.
  const isKnown = new Set(base?.manifest.files.map(({ sha256 }) => sha256));
  const pages = await holdPages(
    { folder: join(parts.syncFolder, 'sending', bindingId(run.key)), project: run.binding.projectPath },
    manifest.document.files.filter(({ sha256 }) => !isKnown.has(sha256)),
    run.signal,
  );
  // The copies are needed until the upload is over, and are removed whether it succeeds or fails.
  return sendCaptured(run, options, { ...parts, manifest, pages }).finally(pages.letGo);
}

interface Captured extends Sending {
  manifest: CheckedManifest;
  pages: HeldPages;
}

async function sendCaptured(run: SyncRun, options: SendOptions, parts: Captured): Promise<StepResult> {
  const { manifest } = parts;
  const { earlier, plan } = await run.stage('begin', async () => {
    const planned = planSend(run, options);
    return { plan: planned, earlier: await resume(run, planned, manifest) };
  });
  if (earlier && 'next' in earlier) return earlier;
  const begun = earlier ?? (await run.stage('begin', () => beginAnew(run, plan, parts)));
  return uploadAndFinish(run, begun, parts.pages, () => beginAnew(run, plan, parts));
}

/** What a crash or a lost connection has left of an earlier send: the same upload, how it ended, or nothing. */
async function resume(
  run: SyncRun,
  plan: SendPlan,
  manifest: CheckedManifest,
): Promise<BegunUpload | StepResult | undefined> {
  const record = run.binding.inflight;
  if (!record) return undefined;
  // No upload id is known and the record cannot be sent again, so it is dropped without asking the
  // service.
  if (record.uploadId === null && !isPortable(record)) {
    await dropSend(run);
    return undefined;
  }
  run.tally.uploadOperationId = record.idempotencyKey;
  const isSame = isSameSend(record, plan, manifest);
  const { compositionId, ownerSpaceId } = run.binding;
  // Begin is repeated for the same send, which yields the same upload, and also where the id was
  // never learned, as only the service can tell whether one exists. For a different send with a
  // known id, its status is enough.
  const begun = isSame || record.uploadId === null ? await beginUpload(run) : undefined;
  const told = begun ?? (await run.api.uploadStatus(ownerSpaceId, compositionId, record.uploadId!));
  if (told.status === 'expired' || told.status === 'failed') {
    await dropSend(run);
    return undefined;
  }
  run.tally.resumed = true;
  if (isSame && begun) return begun;
  // An unfinished upload of other content is cancelled to make room for the new one. If it turns
  // out to have arrived, or its record remains, that result counts; otherwise undefined lets a new
  // send begin.
  if (told.status === 'pending') {
    const ended = await cancelUpload(run);
    if (run.binding.inflight || run.tally.published) return ended;
    run.tally.resumed = false;
    return undefined;
  }
  // The earlier send already has its files, so its outcome is awaited and returned, although the
  // folder may have changed since.
  return run.stage('confirm', async () => settleUpload(run, await waitForVerification(run, told)));
}

async function beginAnew(run: SyncRun, plan: SendPlan, { manifest, title }: Captured) {
  if (!run.binding.composition) run.binding = await ensureComposition(run.binding, { api: run.api, title });
  run.binding.inflight = newSend(plan, manifest);
  run.tally.uploadOperationId = run.binding.inflight.idempotencyKey;
  // The record must be on disk before the service is asked. After a crash in between, the stored
  // key finds the same upload and no second one is made.
  await run.save();
  return beginUpload(run);
}

async function uploadAndFinish(
  run: SyncRun,
  begun: BegunUpload,
  pages: HeldPages,
  again?: () => Promise<BegunUpload>,
): Promise<StepResult> {
  const { api, binding } = run;
  const confirm = (told: Parameters<typeof waitForVerification>[1]) =>
    run.stage('confirm', async () => settleUpload(run, await waitForVerification(run, told)));
  // An upload that is past 'pending' takes no more files, so only its end is awaited.
  if (begun.status !== 'pending') return confirm(begun);
  try {
    const { bytesTotal, filesTotal } = await run.stage('upload', () => uploadFiles(run, begun, pages));
    Object.assign(run.tally, { bytes: bytesTotal, files: filesTotal });
    run.report({ at: 'finishing' });
  } catch (failure) {
    if (failure instanceof PartsForgotten) {
      await dropSend(run);
      // The second call is given no `again`, so forgotten parts lead to one fresh start; a second
      // time the send fails.
      return again
        ? uploadAndFinish(run, await again(), pages)
        : failed({ reason: 'upload-failed', code: 'file_not_writable' });
    }
    if (failure instanceof SyncApiError && failure.kind === 'upload-not-pending') {
      // The upload was closed in the meantime, perhaps because it had arrived, so its status
      // decides the result.
      return settleUpload(run, await api.uploadStatus(binding.ownerSpaceId, binding.compositionId, begun.uploadId));
    }
    if (failure instanceof SyncTransferError) return transferFailed(run, failure);
    throw failure;
  }
  const submitted = await run.stage('submit', () =>
    api.submitUpload(binding.ownerSpaceId, binding.compositionId, begun.uploadId),
  );
  return confirm(submitted);
}

async function transferFailed(run: SyncRun, { kind, path = '', status }: SyncTransferError): Promise<StepResult> {
  if (kind === 'changed' || kind === 'unreadable') {
    // The recorded manifest no longer matches what can be read, so resuming it would fail again.
    await dropSend(run);
    return failed({ reason: 'capture', problems: [{ path, problem: kind }] });
  }
  // The record is kept here, so a later run can resume the upload.
  if (kind === 'transient') return { next: 'status', status: { at: 'offline', changes: null } };
  console.warn('[sync] storage refused a write:', kind, status);
  // A status of 403 gives 'storage_403'; without a status the kind takes its place.
  return failed({ reason: 'upload-failed', code: status === undefined ? `storage_${kind}` : `storage_${status}` });
}
