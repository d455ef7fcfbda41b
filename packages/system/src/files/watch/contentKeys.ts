import type { Stats } from 'node:fs';
import { lstat, readFile } from 'node:fs/promises';

import { contentHash } from '../contentVersion.ts';

/** What a file held when it was last looked at. */
export interface ContentKey {
  size: number;
  /** Size, time and place on the disk: a rename keeps all three. */
  stamp: string;
  /** The hash of a small file that has been read. Footage is never read. */
  hash?: string;
  text?: string;
}

const largestReadBytes = 4 * 1024 * 1024;
const readBeforeReady = { files: 400, bytes: 8 * 1024 * 1024 };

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

/** The files that are read at all. `first`: sources, as many as an opening can wait for. */
export function readingOrder(keys: ReadonlyMap<string, ContentKey>): { first: string[]; later: string[] } {
  const order = { first: [] as string[], later: [] as string[] };
  let bytes = 0;
  for (const [path, { size }] of [...keys].sort(([, one], [, other]) => one.size - other.size)) {
    if (size > largestReadBytes) break;
    const isSource = /\.(html?|css|m?js|json|svg)$/i.test(path);
    const isFirst = isSource && order.first.length < readBeforeReady.files && (bytes += size) <= readBeforeReady.bytes;
    order[isFirst ? 'first' : 'later'].push(path);
  }
  return order;
}
