import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { bodyOf, request } from '@vantora/system/http/request.ts';
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import type { Response } from 'undici';
import type { Blob } from '../records.ts';
import { refusedWith, SyncTransferError } from './syncTransferError.ts';

export interface Expected extends Blob {
  signal: AbortSignal;
  onBytes: (bytes: number) => void;
}

/** Fetches a content. Its file appears whole and right, or not at all. */
export async function getBlob(url: string, target: string, expected: Expected): Promise<void> {
  const { signal } = expected;
  const answer = await request(url, { redirect: 'error', signal }).catch((cause: unknown): Response => {
    signal.throwIfAborted();
    throw new SyncTransferError('transient', { cause });
  });
  if (!answer.ok || !answer.body) {
    await answer.body?.cancel();
    throw refusedWith(answer.status);
  }
  const kept = await keepVerified(bodyOf(answer, Infinity, signal), target, expected);
  if (kept === 'broken') throw new SyncTransferError('transient');
  if (kept === 'mismatch') throw new SyncTransferError('corrupt');
}

/** Keeps a stream as a file when it holds what it should. */
async function keepVerified(
  stream: AsyncIterable<Uint8Array>,
  target: string,
  { onBytes, sha256, signal, size }: Expected,
): Promise<'kept' | 'mismatch' | 'broken'> {
  const part = `${target}.part`;
  const hash = createHash('sha256');
  let bytes = 0;
  const counted = async function* () {
    for await (const chunk of stream) {
      hash.update(chunk);
      bytes += chunk.length;
      if (bytes > size) return; // an answer without an end must not fill the disk
      onBytes(chunk.length);
      yield chunk;
    }
  };
  await rm(part, { force: true });
  try {
    await pipeline(counted, createWriteStream(part, { flags: 'wx' }), { signal });
    if (bytes !== size || hash.digest('hex') !== sha256) return 'mismatch';
    await rename(part, target);
    return 'kept';
  } catch (failure) {
    signal.throwIfAborted();
    // A full disk is no broken connection: another try would end the same way.
    if (codeOf(failure) === 'ENOSPC') throw failure;
    return 'broken';
  } finally {
    await rm(part, { force: true });
  }
}
