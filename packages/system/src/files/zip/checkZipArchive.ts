/*
 * Starts from the tail of the archive: `findEnd` locates the closing record, its offset leads to
 * the file list, `readList` cuts that into entries, and `checkNames` compares their names with one
 * another. Then the header in front of each entry's data is held against the list, and the place
 * of its bytes is worked out from it. The data itself is not read here, so a wrong size or
 * checksum shows only when it is unpacked.
 */
import type { FileHandle } from 'node:fs/promises';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';

/**
 * Both limits may be reached but not passed, and folders count as entries too.
 */
export interface ZipLimits {
  maxEntries: number;
  maxUnpackedBytes: number;
}

export interface ZipEntry {
  /** The names that lead to it. */
  path: string[];
  dir: boolean;
  /** Bytes, unpacked. */
  size: number;
  deflated: boolean;
  checksum: number;
  /** Where its stored bytes lie in the archive; `stop` is the first that is not its own. */
  start: number;
  stop: number;
}

/**
 * `name` keeps the raw bytes, to be compared with those in the entry's own header, which lies at
 * `local`.
 */
type Listed = Omit<ZipEntry, 'start' | 'stop'> & { packed: number; name: Buffer; local: number };

export class ZipRefusal extends Refusal {
  readonly reason: string;

  constructor(reason: string, options?: ErrorOptions) {
    super(`This archive can't be opened: ${reason}.`, options);
    this.reason = reason;
  }
}

const signatures = { end: 0x06054b50, listed: 0x02014b50, local: 0x04034b50 };
const fixedBytes = { end: 22, listed: 46, local: 30 };
const longestComment = 65_535;
const largestList = 64 * 1024 * 1024;
/** In a field of four bytes: the true value stands in the extension for large archives, which is not read. */
const elsewhere = 0xffffffff;

/** Reads an archive's structure, and refuses all that does not add up, before anything of it is written. */
export async function checkZipArchive(file: FileHandle, size: number, limits: ZipLimits): Promise<ZipEntry[]> {
  const read = async (at: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, at);
    return buffer.subarray(0, bytesRead);
  };
  // The end record takes 22 bytes and a comment of at most 65,535, so it starts within the last
  // 65,557. A shorter archive is read from 0.
  const tailAt = Math.max(0, size - fixedBytes.end - longestComment);
  const end = findEnd(await read(tailAt, size - tailAt));
  if (end.total > limits.maxEntries) throw new ZipRefusal('it holds too many files');
  // `end.at` counts from the start of the tail, hence `tailAt +`. The list must stop before the
  // record, and its size is capped because the next read allocates it in one piece.
  if (end.bytes > largestList || end.offset + end.bytes > tailAt + end.at) throw damagedList();

  const listed = readList(await read(end.offset, end.bytes), end.total);
  if (listed.reduce((sum, entry) => sum + entry.size, 0) > limits.maxUnpackedBytes) {
    throw new ZipRefusal('it would unpack too large');
  }
  checkNames(listed);

  const entries: (ZipEntry & Listed)[] = [];
  for (const entry of listed) {
    const header = await read(entry.local, fixedBytes.local + entry.name.length);
    if (header.length < fixedBytes.local || header.readUInt32LE(0) !== signatures.local) {
      throw new ZipRefusal("an entry's header is damaged");
    }
    const nameLength = header.readUInt16LE(26);
    // The extra field may be longer or shorter here than in the list, so its length comes from
    // this header. With `local` 0, a name of one byte and no extra field, the data starts at 0 +
    // 30 + 1 + 0 = 31.
    const start = entry.local + fixedBytes.local + nameLength + header.readUInt16LE(28);
    if (start + entry.packed > end.offset) throw new ZipRefusal('an entry runs past the file list');
    // Only as many name bytes were read as the list has, so without comparing the lengths a longer
    // name with the same beginning would pass.
    if (nameLength !== entry.name.length || !header.subarray(fixedBytes.local).equals(entry.name)) {
      throw new ZipRefusal('an entry is named two ways');
    }
    entries.push({ ...entry, start, stop: start + entry.packed });
  }
  // Sorted by place, an entry needs comparing with the next one alone: data that stops at 40 is
  // refused when the next header lies at 34. The copy leaves the answer in the list's order.
  const inOrder = entries.toSorted((a, b) => a.local - b.local);
  if (inOrder.some(({ stop }, at) => stop > (inOrder[at + 1]?.local ?? Infinity))) {
    throw new ZipRefusal('two entries share bytes');
  }
  return entries;
}

const damagedList = () => new ZipRefusal('its file list is damaged');

/** A comment may hold the signature too, but not at the place from which the record ends with the file. */
function findEnd(tail: Buffer) {
  for (let at = tail.length - fixedBytes.end; at >= 0; at--) {
    const isEnd =
      tail.readUInt32LE(at) === signatures.end && at + fixedBytes.end + tail.readUInt16LE(at + 20) === tail.length;
    if (!isEnd) continue;
    const [total, bytes, offset] = [tail.readUInt16LE(at + 10), tail.readUInt32LE(at + 12), tail.readUInt32LE(at + 16)];
    if (tail.readUInt32LE(at + 4) !== 0 || tail.readUInt16LE(at + 8) !== total)
      throw new ZipRefusal('it is split across files');
    // 0xffff is the same mark in a field of two bytes, so 65,534 is the highest count that gets
    // through.
    if (total === 0xffff || bytes === elsewhere || offset === elsewhere) throw new ZipRefusal('it is too large');
    return { total, bytes, offset, at };
  }
  throw new ZipRefusal('it is not a zip file');
}

function readList(list: Buffer, total: number): Listed[] {
  const entries: Listed[] = [];
  for (let at = 0; entries.length < total;) {
    if (at + fixedBytes.listed > list.length || list.readUInt32LE(at) !== signatures.listed) throw damagedList();
    const length =
      fixedBytes.listed + list.readUInt16LE(at + 28) + list.readUInt16LE(at + 30) + list.readUInt16LE(at + 32);
    if (at + length > list.length) throw damagedList();
    // Arguments are evaluated from left to right: the first `at` is still this entry's start, the
    // second already the next one's.
    entries.push(readEntry(list.subarray(at, (at += length))));
  }
  return entries;
}

function readEntry(header: Buffer): Listed {
  const [flags, method] = [header.readUInt16LE(8), header.readUInt16LE(10)];
  const [packed, size, local] = [header.readUInt32LE(20), header.readUInt32LE(24), header.readUInt32LE(42)];
  if (flags & 0x41) throw new ZipRefusal('it is encrypted');
  if (method !== 0 && method !== 8) throw new ZipRefusal('it is packed in an unknown way');
  if ([packed, size, local].includes(elsewhere)) throw new ZipRefusal('it is too large');
  if (header.readUInt16LE(34) !== 0) throw new ZipRefusal('it is split across files');
  // Only where byte 5 names Unix as the maker do these two bytes hold a file mode. 0o120777 masked
  // gives 0o120000, a symbolic link; 0 means that no kind is given.
  const unixKind = header[5] === 3 ? header.readUInt16LE(40) & 0o170000 : 0;
  if (![0, 0o100000, 0o040000].includes(unixKind)) throw new ZipRefusal('it holds a link or special file');

  const name = header.subarray(fixedBytes.listed, fixedBytes.listed + header.readUInt16LE(28));
  const text = name.toString('utf8');
  const dir = text.endsWith('/');
  const path = (dir ? text.slice(0, -1) : text).split('/');
  // Windows drops closing dots and blanks, and reads drives and streams after a colon.
  if (path.some((part) => /^$|[. ]$|[\\:\p{Cc}]|^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/iu.test(part))) {
    throw new ZipRefusal('a name would leave the project folder');
  }
  if ((dir && size > 0) || (method === 0 && packed !== size) || (packed === 0 && size > 0)) {
    throw new ZipRefusal("an entry's size is inconsistent");
  }
  return { path, dir, size, packed, deflated: method === 8, checksum: header.readUInt32LE(16), name, local };
}

/** On most disks names that differ only in case or in the form of their letters are one. */
function checkNames(entries: Listed[]) {
  const [named, files, folders] = [new Set<string>(), new Set<string>(), new Set<string>()];
  for (const { path, dir } of entries) {
    const key = path.join('/').normalize('NFC').toLowerCase();
    // A folder may be listed after what it holds: `a/b`, then `a/` passes, while `a/b`, then `a`
    // does not. The opposite order, `a` before `a/b`, is caught in the loop below.
    if (named.has(key) || (!dir && folders.has(key))) throw new ZipRefusal('two entries share a name');
    for (const { index } of key.matchAll(/\//g)) {
      if (files.has(key.slice(0, index))) throw new ZipRefusal('a file is also used as a folder');
      folders.add(key.slice(0, index));
    }
    named.add(key);
    if (!dir) files.add(key);
  }
}
