import { constants, copyFile, mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Copies a file, in no time and space where the file system can share the blocks. An existing file is never replaced. */
export async function cloneCopy(from: string, to: string): Promise<void> {
  await mkdir(dirname(to), { recursive: true });
  await copyFile(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL);
}
