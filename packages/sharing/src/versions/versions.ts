/*
 * Takes a project's current export to its review page and keeps a record on disk from which a
 * broken try can go on. Under the export lock, add prepares the film, orders the version, uploads
 * it, follows the service's checks and then moves it from pending to last. What goes wrong inside
 * becomes a stored failure and a sentence for the person. A video still being checked ends as
 * held, with its pending entry kept, and resumeHeld finishes it later. The map of running work
 * lives in memory only and serves progress, waking and the refusal of a second add.
 */
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { UploadStep, VersionFiles } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { versionFailureText } from '../client/failureWords.ts';
import type { ReviewClient, VersionSnapshot } from '../client/reviewClient.ts';
import { isFinal, ReviewFailed } from '../client/reviewFailed.ts';
import type { ReviewExport } from '../client/wire.ts';
import { nowAndThen } from '../client/nowAndThen.ts';
import { answersShown, readAnswers } from '../records/reviewAnswers.ts';
import { readReviewRecord } from '../records/reviewRecord.ts';
import { withShareLock } from '../records/shareLock.ts';
import type { ReadSource, ReadyExport } from './exportSource.ts';
import { followExport, isUnderWay } from './followExport.ts';
import { orderExport } from './orderExport.ts';
import { ExportFirst, prepareExport, type PreparedExport, SourceChanged } from './prepareExport.ts';
import { uploadExport } from './uploadExport.ts';
import { type PendingVersion, type VersionFailure, changeVersions, readVersions } from './versionRecord.ts';

const heldSentence = 'Vantora is still checking this video. It goes on the page as soon as that is done.';

interface AddedVersion {
  files: boolean;
  first: boolean;
  /** It answers what reviewers have said. */
  fromReview: boolean;
}

export interface VersionParts {
  sourceOf: ReadSource;
  snapshotFor: (project: Folder, fingerprint: string) => Promise<VersionSnapshot | null>;
  mayPutTo: (address: string) => boolean;
  /** A page shows the project. */
  isWatched: (project: Folder) => boolean;
  /** Null once it has ended. */
  onProgress: (project: Folder, exporting: UploadStep | null) => void;
  onAdded: (project: Folder, added: AddedVersion) => void;
}

export interface NewVersion {
  title: string;
  client: ReviewClient;
  /** What the person was asked about; null when there was no export yet. No other one leaves the computer. */
  film?: ReadyExport | null;
  files?: VersionFiles | undefined;
  /** Of another review project than the folder's own: it is about to move there. */
  projectId?: string;
  /** The film has arrived at the service. */
  onUploaded?: () => Promise<void>;
}

interface Running {
  step: UploadStep;
  pause: AbortController;
}

/** Brings exports to review pages: one at a time for each project, and what was interrupted goes on with the next try. */
export function createVersions(parts: VersionParts) {
  // Keyed by pathKey, not by the folder as given; every lookup has to go through it, or a running
  // version is missed.
  const running = new Map<string, Running>();

  function show(project: Folder, step: UploadStep) {
    const now = running.get(pathKey(project));
    if (now) now.step = step;
    parts.onProgress(project, step);
  }
  // Gives a new signal for each wait, because an aborted controller stays aborted and would end
  // the next wait at once. With nothing running the signal is already aborted, so nobody waits on
  // it.
  const wakened = (project: Folder) => {
    const now = running.get(pathKey(project));
    if (now) now.pause = new AbortController();
    return now?.pause.signal ?? AbortSignal.abort();
  };

  async function finish(
    project: Folder,
    client: ReviewClient,
    { exportedAt, pending, made }: { exportedAt: number; pending: PendingVersion; made: ReviewExport },
  ): Promise<void> {
    // Throwing here leaves pending in the record. For Held that is needed: resumeHeld finds the
    // video by it.
    if (made.status !== 'ready') {
      if (isUnderWay(made)) throw new Held();
      throw new ReviewFailed(200, made.failure_reason ?? 'processing_failed');
    }
    // Read before the write below replaces last; otherwise first would always be false.
    const { last } = await readVersions(project);
    const { body, projectId, reviewSent } = pending;
    const version = { projectId, versionId: made.version_id, exportedAt, fingerprint: body.source_fingerprint ?? '' };
    // One write sets last and clears pending and failure, so the record never shows the version as
    // both arrived and on its way.
    await changeVersions(project, {
      last: { ...version, files: body.snapshot !== undefined },
      pending: null,
      failure: null,
    });
    if (reviewSent) await answersShown(project, reviewSent);
    // True for a project without an earlier version, and also when the last one belonged to
    // another review project.
    const first = last?.projectId !== projectId;
    parts.onAdded(project, { files: body.snapshot !== undefined, first, fromReview: reviewSent !== null });
  }

  async function send(project: Folder, projectId: string, prepared: PreparedExport, wanted: NewVersion) {
    const { client, files, onUploaded } = wanted;
    const before = await readVersions(project);
    const { checksum_sha256: checksum, size_bytes: size } = prepared.body.local_upload;
    // The pending order is taken up again only for the same review project and the same bytes. If
    // files was given, both orders must also agree on having a snapshot: a pending one with files
    // is not reused for 'none'. Left undefined, files does not matter.
    const isSame =
      before.pending?.projectId === projectId &&
      before.pending.body.local_upload.checksum_sha256 === checksum &&
      (!files || !before.pending.body.snapshot === !prepared.body.snapshot);
    // Reuse keeps the old body with its client_operation_id, so a repeated order can be known as
    // the same one.
    const begun: PendingVersion = isSame ? before.pending! : pendingFor(projectId, prepared);
    await changeVersions(project, { pending: begun, failure: null });
    const answers = await readAnswers(project);
    const needsFiles = files === 'required';
    const ordered = await orderExport({ client, project, pending: begun, answers, needsFiles });

    const uploading = nowAndThen(size, (sent) => show(project, { step: 'uploading', sent, total: size }));
    // Shows 0 of the size before the connection has taken any bytes.
    if (ordered.made.status === 'upload_pending') uploading(0);
    const film = { file: prepared.file, size };
    const { mayPutTo } = parts;
    const arrived = await uploadExport(projectId, ordered.made, film, { client, mayPutTo, onProgress: uploading });
    // Runs before the checks are followed, so a video that ends as held has already counted as
    // arrived.
    if (arrived.status !== 'failed') await onUploaded?.();

    // A retry keeps the time at which checking first began. It is stored before the wait, so an
    // interruption does not lose it.
    const since = ordered.pending.checkingSince ?? Date.now();
    const pending = { ...ordered.pending, checkingSince: since };
    await changeVersions(project, { pending });
    const made = await followExport(arrived, {
      ...{ client, projectId, since },
      wakened: () => wakened(project),
      isWatched: () => parts.isWatched(project),
      onStep: (step) => show(project, step),
    });
    await finish(project, client, { exportedAt: prepared.exportedAt, pending, made });
  }

  /** The page has this very film, with as much beside it. */
  async function isOnPage(project: Folder, projectId: string, { body }: PreparedExport, client: ReviewClient) {
    // The local record is compared first, and the service is asked only when it matches. A film
    // that went up alone does not count once a snapshot is there to go with it.
    const { last } = await readVersions(project);
    const isSame = last?.projectId === projectId && last.fingerprint === body.source_fingerprint;
    if (!last || !isSame || (body.snapshot && !last.files)) return false;
    return (await client.project(projectId)).latest_ready_version_id === last.versionId;
  }

  return {
    isRunning: (project: Folder) => running.has(pathKey(project)),
    stepOf: (project: Folder): UploadStep | null => running.get(pathKey(project))?.step ?? null,

    /** Answers why nothing came of it, in a sentence. Nothing happens while another version of the project is under way. */
    async add(project: Folder, wanted: NewVersion): Promise<string | null> {
      const key = pathKey(project);
      // No await stands between this check and the set below, so two calls at the same moment
      // cannot both start. The null is the same answer as for success.
      if (running.has(key)) return null;
      const step: UploadStep = { step: 'preparing', sent: 0, total: 0 };
      running.set(key, { step, pause: new AbortController() });
      show(project, step);
      // Kept outside the lock's callback steps so that the catch below can tell whether the film
      // had arrived.
      let hasArrived = false;
      const noting: NewVersion = {
        ...wanted,
        async onUploaded() {
          hasArrived = true;
          await wanted.onUploaded?.();
        },
      };
      try {
        return await withShareLock(project, 'export', async () => {
          const source = await parts.sourceOf(project);
          // Declared before the inner try because the stored failure needs it, even if it is still
          // null then.
          let projectId = wanted.projectId ?? null;
          try {
            projectId ??= (await readReviewRecord(project))?.projectId ?? null;
            await changeVersions(project, { failure: null });
            // Checked before prepareExport, so a film nobody agreed to is not even read.
            if (isAnother(source.ready, wanted.film))
              throw new Refusal('This project was exported again meanwhile. Add the new video to put it on the page.');
            const prepared = await prepareExport(project, {
              ...parts,
              source,
              title: wanted.title,
              files: wanted.files,
            });
            // Comes after the preparation, so a missing or unreadable export is told before a
            // missing review project.
            if (!projectId) throw new ReviewFailed(404, 'not_shared');
            if (await isOnPage(project, projectId, prepared, wanted.client)) return null;
            await send(project, projectId, prepared, noting);
            return null;
          } catch (failure) {
            // source.key ties the failure to this export; versionState drops it once the key is
            // another.
            const told = failureOf(failure, projectId, source.key);
            // While a link moves, the old page has nothing to do with what fails before it has moved.
            if (hasArrived || !wanted.projectId) await changeVersions(project, { failure: told });
            return told.sentence;
          }
        });
      } catch (failure) {
        // Reached by what fails outside the inner try, such as the lock, reading the source or
        // storing the failure itself. Nothing is recorded then; the person still gets a sentence.
        if (!isRefusal(failure)) noteError(failure, 'reviewVersion');
        return versionFailureText(failure);
      } finally {
        // Removed before the listeners hear null, so that stepOf and isRunning already agree with
        // them.
        running.delete(key);
        parts.onProgress(project, null);
      }
    },

    /** Finishes a version that was still being checked when nobody looked on any more. */
    async resumeHeld(project: Folder, client: ReviewClient): Promise<void> {
      const now = running.get(pathKey(project));
      // A version that is running needs no second finisher: ending its pause is enough, and add
      // carries on by itself.
      if (now) return now.pause.abort();
      const before = await readVersions(project);
      const { failure, pending } = before;
      if (!failure?.held || !pending?.videoId) return;
      // Asked before the lock is taken, so a video still being checked costs no lock.
      const made = await client.readExport(pending.projectId, pending.videoId);
      if (isUnderWay(made)) return;
      await withShareLock(project, 'export', async () => {
        // Read again because an add may have replaced or finished the version while the service
        // answered. Held, video id and client_operation_id must all be unchanged.
        const still = await readVersions(project);
        const isSame =
          still.failure?.held === true &&
          still.pending?.videoId === pending.videoId &&
          still.pending.body.client_operation_id === pending.body.client_operation_id;
        if (!isSame || running.has(pathKey(project))) return;
        // The new failure keeps the old exportKey, since it is about the export that was held and
        // not about the current one.
        await finish(project, client, { exportedAt: pending.exportedAt, pending, made }).catch((cause: unknown) =>
          changeVersions(project, { failure: failureOf(cause, pending.projectId, failure.exportKey) }),
        );
      });
      parts.onProgress(project, null);
    },
  };
}

export type Versions = ReturnType<typeof createVersions>;

/**
 * undefined means that nobody was asked, so nothing is compared. null means there was no export
 * then, so any present one is another. With no export now it answers false and leaves the refusal
 * to prepareExport.
 */
const isAnother = (now: ReadyExport | null, agreed: ReadyExport | null | undefined): boolean =>
  now !== null && agreed !== undefined && (now.file !== agreed?.file || now.exportedAt !== agreed.exportedAt);

/** It has arrived, and the service is not done with it. */
class Held extends Error {}

function pendingFor(projectId: string, { body, exportedAt }: PreparedExport): PendingVersion {
  return {
    ...{ projectId, body, exportedAt, videoId: null, unanswered: false },
    ...{ reviewSent: null, snapshotRefused: false, checkingSince: null },
  };
}

/**
 * These are final as well: processing_failed gives final and exportHelps both true, so the same
 * film is not offered for a retry.
 */
const exportMayHelp = new Set(['export_too_large', 'export_too_long', 'processing_failed']);
const neverAgain = new Set(['export_blocked', 'content_rejected']);

/**
 * Sorts what was thrown into the stored failure. Held is neither final nor helped by a new export.
 * Only errors that are neither ReviewFailed nor a refusal are noted as faults, and refusals other
 * than SourceChanged get an empty reason.
 */
function failureOf(failure: unknown, projectId: string | null, exportKey: string): VersionFailure {
  const about = { projectId, exportKey };
  if (failure instanceof Held)
    return { ...about, sentence: heldSentence, reason: 'held', final: false, exportHelps: false, held: true };
  if (!(failure instanceof ReviewFailed) && !isRefusal(failure)) noteError(failure, 'reviewVersion');
  const reason =
    failure instanceof ReviewFailed ? failure.reason : failure instanceof SourceChanged ? 'source_changed' : '';
  const exportHelps = failure instanceof ExportFirst || exportMayHelp.has(reason);
  return {
    ...about,
    sentence: versionFailureText(failure),
    reason,
    final: exportHelps || neverAgain.has(reason) || isFinal(failure),
    exportHelps,
    held: false,
  };
}
