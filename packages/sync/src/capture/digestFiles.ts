/*
 * Turns listed files into digests, taking known ones from `digests` and reading the rest, four at
 * a time. A digest is recorded as soon as its file is done, so work survives a later failure or
 * abort. Files that cannot be read steadily are added to the caller's `problems` and left out of
 * the result, so the caller has to look there before using it.
 */
import type { CaptureProblem } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { factsOf } from '@vantora/studio-server/files/fileFacts.ts';
import { openStable } from '@vantora/system/files/openStable.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import type { Stats } from 'node:fs';
import type { FileHandle } from 'node:fs/promises';
import type { SyncedFile } from '../records.ts';
import type { Digests } from './digestRecord.ts';
import type { CapturedFile } from './walkFolder.ts';

const atOnce = 4;
const chunkBytes = 2 ** 20;

const isSame = (one: Stats, other: Stats) =>
  one.ino === other.ino && one.dev === other.dev && one.size === other.size && one.mtimeMs === other.mtimeMs;

/** The digests of files, of which only those are read that have changed since they were known. */
export function createDigesting(digests: Digests, read = digestOf) {
  return async (
    files: readonly CapturedFile[],
    problems: CaptureProblem[],
    signal?: AbortSignal,
  ): Promise<SyncedFile[]> => {
    const found: SyncedFile[] = [];
    const waiting = files.filter(({ path, size, stat }) => {
      const known = digests.byPath.get(path);
      // A key of 0 never counts as known, so such a file is read each time.
      const isKnown = known !== undefined && known.key !== 0 && known.key === factsOf(path, stat).key;
      if (isKnown) found.push({ path, sha256: known.sha256, size });
      return !isKnown;
    });
    const work = async () => {
      // The workers share one list. Nothing is awaited between taking a file and the next check,
      // so no file is taken twice.
      for (let file = waiting.pop(); file; file = waiting.pop()) {
        const { path, size } = file;
        const digest = await read(file, signal);
        if (typeof digest === 'string') {
          problems.push({ path, problem: digest });
          continue;
        }
        digests.byPath.set(path, digest);
        digests.isNew = true;
        found.push({ path, sha256: digest.sha256, size });
      }
    };
    await Promise.all(Array.from({ length: atOnce }, work));
    return found;
  };
}

/** What was listed is read, or nothing: no folder on the way may have become a link meanwhile. */
export async function digestOf(
  { path, real, stat }: CapturedFile,
  signal?: AbortSignal,
): Promise<{ key: number; sha256: string } | 'changed' | 'unreadable'> {
  let file: FileHandle | undefined;
  try {
    let isMoved = false;
    file = await openStable(real, (truePath) => {
      // The same name may come back with its accents composed differently, which is no move.
      isMoved = truePath.normalize('NFC') !== real.normalize('NFC');
    });
    if (isMoved || !isSame(await file.stat(), stat)) return 'changed';
    const sha256 = await hashOf(file, stat.size, signal);
    // Looked at again after hashing: a write during the read would otherwise give a digest of
    // mixed content.
    const now = await file.stat();
    return isSame(now, stat) ? { key: factsOf(path, now).key, sha256 } : 'changed';
  } catch (failure) {
    // An abort must reach the caller as such and not be reported as a changed file.
    signal?.throwIfAborted();
    // Other failures, such as a file deleted since it was listed, count as "changed".
    return ['EACCES', 'EPERM', 'EBUSY', 'EIO'].includes(codeOf(failure) ?? '') ? 'unreadable' : 'changed';
  } finally {
    await file?.close();
  }
}

async function hashOf(file: FileHandle, size: number, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256');
  // A file of 10 bytes gets a buffer of 11, and an empty one still gets 1. The memory is not
  // cleared, so only the bytes just read may be hashed.
  const buffer = Buffer.allocUnsafe(Math.min(chunkBytes, size + 1));
  for (;;) {
    signal?.throwIfAborted();
    const { bytesRead } = await file.read(buffer, 0, buffer.length);
    if (!bytesRead) return hash.digest('hex');
    hash.update(buffer.subarray(0, bytesRead));
  }
}
