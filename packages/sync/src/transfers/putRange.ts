import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { openStable } from '@vantora/system/files/openStable.ts';
import { request } from '@vantora/system/http/request.ts';
import { createHash } from 'node:crypto';
import type { FileHandle } from 'node:fs/promises';
import type { BodyInit, Response } from 'undici';
import { refusedWith, SyncTransferError } from './syncTransferError.ts';

const chunkBytes = 256 * 1024;

export interface Range {
  /** A grant: whoever knows the address may write there. */
  url: string;
  headers: Record<string, string>;
  file: string;
  path: ProjectPath;
  start: number;
  length: number;
  /** Of the range. */
  sha256: string;
  signal: AbortSignal;
  onBytes: (bytes: number) => void;
}

/** Brings a file, or a part of it, to the storage. What has changed since it was captured never arrives whole. */
export async function putRange({ url, headers, signal, ...range }: Range): Promise<void> {
  const { path, length } = range;
  const file = await openStable(range.file).catch((cause: unknown) => {
    throw new SyncTransferError('unreadable', { path, cause });
  });
  let failed: SyncTransferError | undefined;
  const body = async function* () {
    try {
      yield* readRange(file, range);
    } catch (failure) {
      failed = failure instanceof SyncTransferError ? failure : new SyncTransferError('unreadable', { path });
      throw failure;
    }
  };
  let answer: Response;
  try {
    answer = await request(url, {
      method: 'PUT',
      headers: { ...headers, 'content-length': String(length) },
      body: length ? (body() as unknown as BodyInit) : '',
      duplex: 'half',
      redirect: 'error',
      signal,
    });
    await answer.body?.cancel();
  } catch (cause) {
    signal.throwIfAborted();
    throw failed ?? new SyncTransferError('transient', { path, cause });
  } finally {
    await file.close();
  }
  if (failed) throw failed;
  if (!answer.ok) throw refusedWith(answer.status, path);
}

/** The last piece goes out once all of them are known to be the expected ones. */
async function* readRange(
  file: FileHandle,
  { length, onBytes, path, sha256, start }: Omit<Range, 'url' | 'headers' | 'signal'>,
) {
  const hash = createHash('sha256');
  for (let at = 0; at < length;) {
    const piece = Buffer.allocUnsafe(Math.min(chunkBytes, length - at));
    const { bytesRead } = await file.read(piece, 0, piece.length, start + at);
    const chunk = piece.subarray(0, bytesRead);
    hash.update(chunk);
    at += bytesRead;
    if (!bytesRead || (at === length && hash.digest('hex') !== sha256))
      throw new SyncTransferError('changed', { path });
    yield chunk;
    onBytes(bytesRead);
  }
}
