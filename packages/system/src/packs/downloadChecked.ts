import { createHash, type Hash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import type { Response } from 'undici';

import { unlessMissing } from '../files/retryWhileBusy.ts';
import { bodyOf, request } from '../http/request.ts';
import { FilmDownloadError } from './packFailure.ts';

const usualStallMs = 60_000;

/** What a file has to be, to the byte. */
export interface Pin {
  bytes: number;
  /** In hexadecimal. */
  sha256: string;
}

export interface PackProgress {
  received: number;
  total: number;
}

export interface CheckedDownload {
  /** As a sentence calls it: "the local voice". */
  name: string;
  pin: Pin;
  address: string;
  part: string;
  /** Goes on from the bytes that `part` holds. */
  resume?: boolean;
  stallMs?: number;
  signal?: AbortSignal;
  /** Called at each whole per cent. */
  onProgress?: (progress: PackProgress) => void;
}

/** Fills `part` with exactly the pinned file, or fails. What becomes of `part` then is for the caller to say. */
export async function downloadChecked(download: CheckedDownload): Promise<void> {
  const { name, pin, part, resume } = download;
  const held = resume ? ((await unlessMissing(stat(part)))?.size ?? 0) : 0;
  // Asked for what follows its last byte, a server would refuse.
  const { bytes, hash } =
    held === pin.bytes
      ? { bytes: held, hash: await hashOf(part) }
      : await receive(download, held < pin.bytes ? held : 0);
  if (bytes !== pin.bytes) throw new FilmDownloadError('size', name);
  if (hash.digest('hex') !== pin.sha256.toLowerCase()) throw new FilmDownloadError('hash', name);
}

export async function hashOf(file: string): Promise<Hash> {
  const hash = createHash('sha256');
  for await (const chunk of createReadStream(file)) hash.update(chunk as Buffer);
  return hash;
}

async function receive(download: CheckedDownload, held: number): Promise<{ bytes: number; hash: Hash }> {
  const { name, pin, address, part, stallMs = usualStallMs, onProgress } = download;
  const stalled = new AbortController();
  const signal = AbortSignal.any([stalled.signal, ...(download.signal ? [download.signal] : [])]);
  const stall = setTimeout(() => stalled.abort(new Error('Nothing arrives.')), stallMs);
  const brokenOff = (cause: unknown): never => {
    download.signal?.throwIfAborted();
    throw new FilmDownloadError('offline', name, { cause });
  };
  try {
    const headers = { 'accept-encoding': 'identity', ...(held > 0 && { range: `bytes=${held}-` }) };
    const answer = await request(address, { signal, headers }).catch(brokenOff);
    const from = firstByteOf(answer);
    if (held > 0 && (answer.status === 416 || (from !== 0 && from !== held))) {
      await answer.body?.cancel();
      clearTimeout(stall);
      return await receive(download, 0);
    }
    await refuseFailed(answer, name);

    const hash = from > 0 ? await hashOf(part) : createHash('sha256');
    const file = await open(part, from > 0 ? 'a' : 'w');
    let bytes = from;
    let percent = -1;
    try {
      const chunks = bodyOf(answer, Infinity, signal);
      for (;;) {
        stall.refresh();
        const { done, value } = await chunks.next().catch(brokenOff);
        if (done) return { bytes, hash };
        bytes += value.length;
        if (bytes > pin.bytes) throw new FilmDownloadError('oversize', name);
        hash.update(value);
        await file.appendFile(value);
        const now = Math.floor((bytes * 100) / pin.bytes);
        if (now !== percent) onProgress?.({ received: bytes, total: pin.bytes });
        percent = now;
      }
    } finally {
      await file.close();
    }
  } finally {
    clearTimeout(stall);
    stalled.abort(); // lets go of a body that was not read to its end
  }
}

/** The byte of the file that an answer begins with. */
export function firstByteOf(answer: Response): number {
  return answer.status === 206 ? Number(/^bytes (\d+)-/.exec(answer.headers.get('content-range') ?? '')?.[1]) : 0;
}

async function refuseFailed({ ok, body, status }: Response, name: string): Promise<void> {
  if (ok && body) return;
  await body?.cancel();
  throw new FilmDownloadError(status === 403 || status === 404 ? 'missing' : 'http', name, { status });
}
