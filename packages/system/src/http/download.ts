/*
 * Streams what an address answers into a temporary file, and counts and hashes each chunk on the
 * way. Length and hash are checked inside the `replaceWhole` callback, so a mismatch throws before
 * the file takes its place. `bodyOf` enforces `maxBytes` during the transfer.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

import { replaceWhole } from '../files/writeWhole.ts';
import { type RequestOptions, bodyOf, request } from './request.ts';

export interface DownloadOptions extends RequestOptions {
  maxBytes: number;
  /** In hexadecimal. Nothing is kept of a file with another content. */
  sha256?: string;
  onProgress?: (bytes: number, total: number | undefined) => void;
}

/** Saves an address as a file, whole or not at all. */
export async function download(
  address: string | URL,
  file: string,
  { maxBytes, sha256, onProgress, ...options }: DownloadOptions,
): Promise<{ bytes: number; type: string }> {
  const answer = await request(address, options);
  const host = new URL(address).host;
  if (!answer.ok) {
    await answer.body?.cancel();
    const { status } = answer;
    throw Object.assign(new Error(`${host} answered ${status} instead of the file.`), { status });
  }
  // With an encoding, `content-length` counts packed bytes while the body arrives unpacked, so no
  // total is known. A missing header gives 0, and so undefined too.
  const total = answer.headers.has('content-encoding')
    ? undefined
    : Number(answer.headers.get('content-length')) || undefined;
  const hash = createHash('sha256');
  let bytes = 0;
  await replaceWhole(file, async (temporary) => {
    const counted = async function* () {
      for await (const chunk of bodyOf(answer, maxBytes, options.signal)) {
        hash.update(chunk);
        bytes += chunk.length;
        onProgress?.(bytes, total);
        yield chunk;
      }
    };
    await pipeline(counted, createWriteStream(temporary, { flags: 'wx' }));
    if (total !== undefined && bytes !== total) throw new Error(`${host} sent ${bytes} of ${total} bytes.`);
    // The digest closes the hash, so it comes after the last chunk; capitals in `sha256` do not
    // matter.
    if (sha256 && hash.digest('hex') !== sha256.toLowerCase())
      throw new Error(`${host} sent another file than expected.`);
  });
  return { bytes, type: answer.headers.get('content-type') ?? '' };
}
