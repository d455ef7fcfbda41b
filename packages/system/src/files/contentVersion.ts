import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';

import { unlessMissing } from './retryWhileBusy.ts';

/** The one hash for file contents: versions, history blobs and receipts must agree. Lower-case hex. */
export function contentHash(content: string | Uint8Array): string {
  return createHash('sha256').update(content).digest('hex');
}

/** The same for a file that need not fit into memory. */
export async function hashOfFile(path: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256');
  await pipeline(createReadStream(path, { highWaterMark: 1 << 20 }), hash, { signal });
  return hash.digest('hex');
}

/** A strong entity tag, quotes included, so that it can stand in an `ETag` header as it is. */
function versionOfHash(hash: string): string {
  return `"${hash}"`;
}

export const missingVersion = versionOfHash('missing');

export function contentVersion(content: string | Uint8Array): string {
  return versionOfHash(contentHash(content));
}

export async function versionOfFile(path: string): Promise<string> {
  const hash = await unlessMissing(hashOfFile(path));
  return hash === undefined ? missingVersion : versionOfHash(hash);
}
