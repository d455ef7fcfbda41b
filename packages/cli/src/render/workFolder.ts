import { RenderFailure } from './renderFailure.ts';
import { mkdir, statfs } from 'node:fs/promises';
import { tmpdir } from 'node:os';

/** Pictures on their way, the browser's own files, and the mixed sound. */
const NEEDED = 600e6;
const COMFORTABLE = 2e9;

/** Where pictures pass from the browser to the encoder: unless a folder is named, in memory where that has room. */
export async function findWorkFolder(named?: string): Promise<string> {
  const freeIn = async (folder: string) => {
    const { bavail, bsize } = await statfs(folder).catch(() => ({ bavail: 0, bsize: 0 }));
    return bavail * bsize;
  };
  if (!named && process.platform === 'linux' && (await freeIn('/dev/shm')) > COMFORTABLE) return '/dev/shm';
  const wanted = named ?? tmpdir();
  await mkdir(wanted, { recursive: true });
  const free = await freeIn(wanted);
  if (free > NEEDED) return wanted;
  const gigabytes = (bytes: number) => (bytes / 1e9).toFixed(1);
  throw new RenderFailure(
    'disk_full',
    `Not enough disk space to export. This render needs about ${gigabytes(NEEDED)} GB of temporary space; ${gigabytes(free)} GB is free. Free up space and try again.`,
  );
}
