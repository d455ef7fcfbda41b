import type { Stats } from 'node:fs';
import { lstat, readFile } from 'node:fs/promises';

import { contentHash } from './contentVersion.ts';

/** What a file held when it was last looked at. */
export interface ContentKey {
  size: number;
  /** Size, time and place on the disk: a rename keeps all three. */
  stamp: string;
  /** Of small files that have been read. Footage is never read. */
  hash?: string;
  text?: string;
}

const largestReadBytes = 4 * 1024 * 1024;

export function keyOfFacts({ ino, mtimeMs, size }: Stats): ContentKey {
  return { size, stamp: `${size}:${mtimeMs}:${ino}` };
}

/** Nothing where no file is. One that cannot be read goes by its stamp. */
export async function readContentKey(path: string, keepsText: boolean): Promise<ContentKey | undefined> {
  const look = () => lstat(path).catch(() => undefined);
  const before = await look();
  const isSmall = before?.isFile() && before.size <= largestReadBytes;
  const bytes = isSmall ? await readFile(path).catch(() => undefined) : undefined;
  // Taken after the reading, so that a stamp is never older than its hash.
  const facts = bytes ? await look() : before;
  if (!facts || facts.isDirectory()) return undefined;
  return {
    ...keyOfFacts(facts),
    ...(bytes && { hash: contentHash(bytes), ...(keepsText && { text: String(bytes) }) }),
  };
}

/** A small file can be written twice within one tick of its disk's clock: its stamp proves nothing. */
export function isUnchanged(before: ContentKey | undefined, after: ContentKey | undefined): boolean {
  if (!before || !after) return before === after;
  if (after.size > largestReadBytes) return before.stamp === after.stamp;
  return before.hash !== undefined && before.hash === after.hash;
}

export function isSameFile(gone: ContentKey, come: ContentKey): boolean {
  return gone.hash && come.hash ? gone.hash === come.hash : gone.stamp === come.stamp;
}

const firstReading = { files: 400, bytes: 8 * 1024 * 1024 };

/** The files that are read before a watch stands: sources first, and no more than an opening can wait for. */
export function worthReading(keys: ReadonlyMap<string, ContentKey>): string[] {
  const rank = (path: string) => (/\.(html?|css|m?js|json|svg)$/i.test(path) ? 0 : 1);
  let bytes = 0;
  return [...keys]
    .sort(([a, { size }], [b, other]) => rank(a) - rank(b) || size - other.size)
    .slice(0, firstReading.files)
    .filter(([, { size }]) => size <= largestReadBytes && (bytes += size) <= firstReading.bytes)
    .map(([path]) => path);
}
