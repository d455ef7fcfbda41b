import { scratchFolder } from '@vantora/system/paths/scratchFolder.ts';
import { mkdir, statfs } from 'node:fs/promises';
import { RenderFailure } from './renderFailure.ts';

/** Pictures on their way, the browser's own files, and the mixed sound. */
const NEEDED = 600e6;

/** The folder for pictures on their way, once it has room for them. */
export async function findWorkFolder(named?: string): Promise<string> {
  const wanted = named ?? (await scratchFolder());
  await mkdir(wanted, { recursive: true });
  const { bavail, bsize } = await statfs(wanted);
  const free = bavail * bsize;
  if (free > NEEDED) return wanted;
  const gigabytes = (bytes: number) => (bytes / 1e9).toFixed(1);
  throw new RenderFailure(
    'disk_full',
    `Not enough disk space to export. This render needs about ${gigabytes(NEEDED)} GB of temporary space; ${gigabytes(free)} GB is free. Free up space and try again.`,
  );
}
