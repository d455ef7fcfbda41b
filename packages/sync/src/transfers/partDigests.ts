import { createWorkerThread, openWorker } from '@vantora/system/process/workerThread.ts';

export interface DigestRequest {
  file: string;
  size: number;
  /** None: only the whole file counts, and only when it has that size. */
  partSize?: number;
}

export interface PartDigests {
  parts: string[];
  whole: string;
  /** It is still as long as it was when it was captured. */
  complete: boolean;
}

/** Gigabytes take seconds. The thread ends with its work. */
const thread = createWorkerThread<DigestRequest, PartDigests | null>(() => openWorker(import.meta.url, 'partDigests'));

/** Whether a file holds what it should; one that is gone, a link or out of reach does not. */
export async function fileMatches(file: string, sha256: string, size: number, signal: AbortSignal): Promise<boolean> {
  const found = await thread.ask({ file, size }, { signal }).catch(() => {
    signal.throwIfAborted();
    return null;
  });
  return found?.whole === sha256;
}

/** Of each part of `partSize`, and of the whole file, which is read once. */
export async function partDigests(
  file: string,
  size: number,
  partSize: number,
  signal: AbortSignal,
): Promise<PartDigests> {
  const found = await thread.ask({ file, size, partSize }, { signal });
  if (!found) throw new Error(`${file} is no file.`);
  return found;
}
