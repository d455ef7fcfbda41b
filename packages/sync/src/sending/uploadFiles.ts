/*
 * Sends the files that the service asked for, in two groups split at the size of one part. Files
 * up to 64 MiB go whole, several at once, with grants fetched by the hundred; larger ones follow
 * one after another through sendInParts. Both groups share one progress object, which also notes
 * the finished files in the in-flight record.
 */
import type { TransferProgress } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { BegunUpload, WholeGrant } from '../api/wire.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { SyncedFile } from '../records.ts';
import { eachAtOnce } from './eachAtOnce.ts';
import type { HeldPages } from './holdPages.ts';
import { createSendProgress } from './sendProgress.ts';
import { sendInParts } from './sendInParts.ts';
import { type Piece, mostAtOnce, partBytes, sendPiece } from './sendPiece.ts';

const mostGrants = 100;

/** Brings all that the service still needs to its storage. What has arrived is noted, and not sent again after a crash. */
export async function uploadFiles(run: SyncRun, begun: BegunUpload, pages: HeldPages): Promise<TransferProgress> {
  const { api, binding } = run;
  const record = binding.inflight;
  if (!record) throw new Error('composition sync: files written without an in-flight record');
  // Files with the same content share one entry, so the content is sent once, from the path listed
  // last.
  const byDigest = new Map(record.manifest.files.map((file) => [file.sha256, file]));
  // Small ones first: the pages that the person goes on editing must not change while a long video is under way.
  const needed = begun.neededFiles
    .flatMap(({ sha256 }) => byDigest.get(sha256) ?? [])
    .toSorted((one, other) => one.size - other.size);
  const progress = createSendProgress(run, needed);
  const whole = needed.filter(({ size }) => size <= partBytes);

  const grantFor = async (sha256s: string[]) =>
    api.uploadUrls(binding.ownerSpaceId, binding.compositionId, begun.uploadId, sha256s);

  async function sendWhole(file: SyncedFile, granted: WholeGrant | undefined, signal: AbortSignal) {
    const { path, sha256, size } = file;
    const piece: Piece = { file: pages.fileOf(file), path, sha256, start: 0, length: size };
    // Asked by sendPiece when the batch's grant is missing or has run out, for this file alone.
    const grant = async () => (await grantFor([sha256]))[0];
    await sendPiece(piece, { granted, grant, signal, onBytes: progress.add });
    progress.fileDone(sha256);
  }

  try {
    // With 250 small files the batches hold 100, 100 and 50, and each is granted just before it is
    // sent, which leaves its grants less time to run out.
    for (let at = 0; at < whole.length; at += mostGrants) {
      const batch = whole.slice(at, at + mostGrants);
      const grants = new Map((await grantFor(batch.map(({ sha256 }) => sha256))).map((one) => [one.sha256, one]));
      await eachAtOnce(batch, mostAtOnce, run.signal, (file, signal) =>
        sendWhole(file, grants.get(file.sha256), signal),
      );
    }
    for (const file of needed.filter(({ size }) => size > partBytes)) {
      await sendInParts(run, { file, progress, record, uploadId: begun.uploadId });
      progress.fileDone(file.sha256);
    }
    return progress.now();
  } finally {
    // Runs after a failure too, so that what did arrive is kept. Since keep swallows a failed
    // save, the first error still reaches the caller.
    await progress.keep();
  }
}
