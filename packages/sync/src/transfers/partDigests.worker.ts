/*
 * Answers requests for the digests of a file, off the main thread. One pass over the file feeds
 * the hash of the whole and, where a part size is given, a second hash that starts afresh at each
 * part's end. Null stands for something that is no regular file or, without parts, has another
 * size.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { createHash } from 'node:crypto';
import { constants, open } from 'node:fs/promises';
import type { DigestRequest, PartDigests } from './partDigests.ts';

const chunkBytes = 2 ** 20;

answerRequests<DigestRequest, PartDigests | null>(async ({ file, partSize, size }, { signal }) => {
  // What is sent in parts may be a link inside its project.
  const noLink = partSize === undefined ? (constants.O_NOFOLLOW ?? 0) : 0;
  // Without O_NONBLOCK, opening a named pipe would wait for a writer before its kind could be
  // looked at.
  const handle = await open(file, constants.O_RDONLY | noLink | (constants.O_NONBLOCK ?? 0));
  try {
    const facts = await handle.stat();
    if (!facts.isFile() || (partSize === undefined && facts.size !== size)) return null;
    const whole = createHash('sha256');
    const parts: string[] = [];
    const buffer = Buffer.allocUnsafe(chunkBytes);
    let part = createHash('sha256');
    let left = partSize ?? Infinity;
    let total = 0;
    for (;;) {
      signal.throwIfAborted();
      // Never reads past the end of a part, so that a chunk belongs to one part only.
      const { bytesRead } = await handle.read(buffer, 0, Math.min(buffer.length, left));
      if (!bytesRead) break;
      const chunk = buffer.subarray(0, bytesRead);
      whole.update(chunk);
      total += bytesRead;
      if (partSize === undefined) continue;
      part.update(chunk);
      left -= bytesRead;
      if (left) continue;
      parts.push(part.digest('hex'));
      // A hash cannot be updated once its digest is taken.
      [part, left] = [createHash('sha256'), partSize];
    }
    // An empty file has one part as well.
    if (partSize !== undefined && (left < partSize || !parts.length)) parts.push(part.digest('hex'));
    return { parts, whole: whole.digest('hex'), complete: total === size };
  } finally {
    await handle.close();
  }
});
