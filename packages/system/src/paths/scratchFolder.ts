import { statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';

const inMemory = '/dev/shm';
const comfortableBytes = 2e9;

/** Where the pictures of a film pass from the browser to the encoder: in memory, where that has room. */
export async function scratchFolder(): Promise<string> {
  if (process.platform !== 'linux') return tmpdir();
  const { bavail, bsize } = await statfs(inMemory).catch(() => ({ bavail: 0, bsize: 0 }));
  return bavail * bsize > comfortableBytes ? inMemory : tmpdir();
}
