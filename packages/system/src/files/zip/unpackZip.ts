import { createWriteStream } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { crc32, createInflateRaw } from 'node:zlib';

import { codeOf } from '../retryWhileBusy.ts';
import { type ZipEntry, type ZipLimits, ZipRefusal, checkZipArchive } from './checkZipArchive.ts';

const usualLimits: ZipLimits = { maxEntries: 20_000, maxUnpackedBytes: 4 * 1024 ** 3 };
const chunkBytes = 1024 * 1024;

/** What an archive takes once it is unpacked; one that does not add up is refused. */
export async function unpackedBytes(zip: string): Promise<number> {
  const file = await open(zip, 'r');
  try {
    const entries = await checkZipArchive(file, (await file.stat()).size, usualLimits);
    return entries.reduce((sum, { size }) => sum + size, 0);
  } finally {
    await file.close();
  }
}

/**
 * Unpacks an archive into a folder of its own, and replaces no file. Answers how many it has written. After a failure the
 * folder may hold some of them.
 */
export async function unpackZip(zip: string, folder: string, limits = usualLimits): Promise<number> {
  const file = await open(zip, 'r');
  try {
    const entries = await checkZipArchive(file, (await file.stat()).size, limits);
    await mkdir(folder, { recursive: true });
    for (const entry of entries) {
      const path = join(folder, ...entry.path);
      await mkdir(entry.dir ? path : dirname(path), { recursive: true });
      if (!entry.dir) await unpackEntry(file, entry, path);
    }
    return entries.filter(({ dir }) => !dir).length;
  } finally {
    await file.close();
  }
}

async function unpackEntry(file: FileHandle, { start, stop, size, deflated, checksum }: ZipEntry, path: string) {
  async function* stored() {
    for (let at = start; at < stop; at += chunkBytes) {
      const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(Math.min(chunkBytes, stop - at)), {
        position: at,
      });
      yield buffer.subarray(0, bytesRead);
    }
  }
  // The limits rest on the sizes that the list gives, so no byte beyond them is written.
  async function* counted(chunks: AsyncIterable<Buffer>) {
    let [bytes, sum] = [0, 0];
    for await (const chunk of chunks) {
      if ((bytes += chunk.length) > size) throw new ZipRefusal('an entry is larger than it says');
      sum = crc32(chunk, sum);
      yield chunk;
    }
    if (bytes < size) throw new ZipRefusal('an entry is smaller than it says');
    if (sum !== checksum) throw new ZipRefusal('an entry is damaged');
  }
  const [source, target] = [Readable.from(stored()), createWriteStream(path, { flags: 'wx' })];
  const isPacked = deflated && stop > start;
  await (isPacked ? pipeline(source, createInflateRaw(), counted, target) : pipeline(source, counted, target)).catch(
    (failure: unknown) => {
      throw codeOf(failure)?.startsWith('Z_') ? new ZipRefusal('an entry is damaged', { cause: failure }) : failure;
    },
  );
}
