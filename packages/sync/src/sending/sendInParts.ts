/*
 * Sends one large file to storage in numbered parts, so that a later run can carry on where an
 * earlier one stopped. The file is first hashed, whole and by part; the parts not yet marked in
 * the record are then granted and sent in batches. The in-flight record holds the multipart upload
 * id and the numbers of the arrived parts, and it is changed in place here. Size and modification
 * time are compared before and after, so that a file edited under way is reported as changed.
 */
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { PartGrants } from '../api/wire.ts';
import type { SyncRun } from '../engine/syncRun.ts';
import type { SendUnderWay, SyncedFile } from '../records.ts';
import { eachAtOnce } from './eachAtOnce.ts';
import { partDigests } from '../transfers/partDigests.ts';
import { SyncTransferError } from '../transfers/syncTransferError.ts';
import { type Grant, mostAtOnce, partBytes, sendPiece } from './sendPiece.ts';
import type { SendProgress } from './sendProgress.ts';

const mostGrants = 20;

/** The service has begun the file anew: what has arrived of it counts no more. */
export class PartsForgotten extends Error {}

interface Part {
  number: number;
  sha256: string;
  start: number;
  length: number;
}

interface InParts {
  file: SyncedFile;
  uploadId: string;
  record: SendUnderWay;
  progress: SendProgress;
}

export async function sendInParts(run: SyncRun, { file, progress, record, uploadId }: InParts): Promise<void> {
  const { api, binding, signal } = run;
  const { path, sha256, size } = file;
  const full = join(binding.projectPath, path);
  const changed = () => new SyncTransferError('changed', { path });
  const look = () => unlessMissing(stat(full));
  const before = await look();
  const digests = await partDigests(full, size, partBytes, signal).catch((cause: unknown) => {
    throw signal.aborted ? cause : new SyncTransferError('unreadable', { path, cause });
  });
  if (!before || digests.whole !== sha256 || !digests.complete) throw changed();

  // Looked up afresh at each call, because grantFor puts the entry into the record at the first
  // grant. A push before that would land in a throwaway array and be lost.
  const done = () => record.multipart[sha256]?.partsDone ?? [];
  const parts = digests.parts.map((digest, index): Part => {
    const start = index * partBytes;
    // A file of 150 MiB gives starts of 0, 64 and 128 MiB and lengths of 64, 64 and 22 MiB.
    return { number: index + 1, sha256: digest, start, length: Math.min(partBytes, size - start) };
  });
  const isDone = ({ number }: Part) => done().includes(number);
  // Parts from an earlier run count at once, or the bytes done would end short of the total.
  for (const { length } of parts.filter(isDone)) progress.add(length);

  async function grantFor(wanted: Part[]): Promise<PartGrants> {
    const multipartUploadId = record.multipart[sha256]?.uploadId ?? null;
    const order = { sha256, multipartUploadId, parts: wanted };
    const told = await api.partUrls(binding.ownerSpaceId, binding.compositionId, uploadId, order);
    if (!told?.multipartUploadId) throw new Error('composition sync: a multipart grant came without its upload id');
    // The noted parts belong to the old id and say nothing about another one.
    if (multipartUploadId !== null && told.multipartUploadId !== multipartUploadId) throw new PartsForgotten();
    if (multipartUploadId === null) {
      // Saved before a part goes out, so that a run after a crash asks with the same id.
      record.multipart[sha256] = { uploadId: told.multipartUploadId, partsDone: [] };
      await run.save();
    }
    return told;
  }
  const grantIn = (
    { expiresAt, parts: told }: PartGrants,
    { number }: Part,
  ): (Grant & { stored: boolean }) | undefined => {
    const found = told.find(({ partNumber }) => partNumber === number);
    if (!found) return undefined;
    return 'stored' in found
      ? { url: '', headers: {}, expiresAt, stored: true }
      : { ...found, expiresAt, stored: false };
  };

  async function sendPart(part: Part, granted: ReturnType<typeof grantIn>, ending: AbortSignal) {
    if (granted?.stored) progress.add(part.length);
    else {
      const grant = async () => {
        // A grant that has run out is renewed for this part alone, not for its batch.
        const fresh = grantIn(await grantFor([part]), part);
        if (!fresh) throw new Error('composition sync: a part grant came without its part');
        return fresh;
      };
      await sendPiece({ file: full, path, ...part }, { granted, grant, signal: ending, onBytes: progress.add });
    }
    done().push(part.number);
    progress.arrived();
  }

  const left = parts.filter((part) => !isDone(part));
  for (let at = 0; at < left.length; at += mostGrants) {
    const batch = left.slice(at, at + mostGrants);
    // Awaited before the parts run side by side, so that renewals in parallel find the upload id
    // already set.
    const told = await grantFor(batch);
    await eachAtOnce(batch, mostAtOnce, signal, (part, ending) => sendPart(part, grantIn(told, part), ending));
  }
  const after = await look();
  if (after?.size !== before.size || after.mtimeMs !== before.mtimeMs) throw changed();
}
