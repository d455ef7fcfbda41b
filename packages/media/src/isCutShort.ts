import { type FileHandle, open } from 'node:fs/promises';

const mostParts = 10_000;

/**
 * Whether a recording ends before it says it does: it is still being copied or downloaded, or that was broken off. Most
 * films and sounds name the length of their parts; of others nothing is known, and nothing is said.
 */
export async function isCutShort(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const head = await read(file, 0, 12);
    const kind = head.toString('latin1', 4, 8);
    if (head.toString('latin1', 0, 4) === 'RIFF') {
      const length = head.readUInt32LE(4);
      return length !== 0 && length !== 0xffffffff && length + 8 > size;
    }
    return ['ftyp', 'moov', 'wide', 'free', 'skip', 'mdat'].includes(kind) && (await endsWithinPart(file, size));
  } finally {
    await file.close();
  }
}

async function endsWithinPart(file: FileHandle, size: number): Promise<boolean> {
  for (let at = 0, count = 0; count < mostParts; count++) {
    if (at >= size) return at > size;
    const head = await read(file, at, 16);
    const short = head.readUInt32BE(0);
    if (short === 0) return false; // up to the end, wherever that is
    const length = short === 1 ? Number(head.readBigUInt64BE(8)) : short;
    if (length < 8) return false; // no such file after all
    at += length;
  }
  return false;
}

async function read(file: FileHandle, at: number, length: number): Promise<Buffer> {
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, at);
  return buffer;
}
