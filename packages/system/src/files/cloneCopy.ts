import { constants, copyFile, rm, stat } from 'node:fs/promises';

import { runFile } from '../process/runFile.ts';
import { replaceWhole } from './writeWhole.ts';

/** Below this, copying takes less than starting a program. */
const worthAProgramBytes = 4 * 1024 * 1024;

/**
 * Copies a file whole, in no time and space where the file system can share the blocks. An existing file is never
 * replaced: that fails with `EEXIST`.
 */
export async function cloneCopy(from: string, to: string): Promise<void> {
  await replaceWhole(to, (temporary) => cloneFile(from, temporary), { exclusive: true });
}

/** The copying alone, into a folder that nobody else sees yet. On macOS only the system's own program shares blocks. */
export async function cloneFile(
  from: string,
  to: string,
  { platform = process.platform as string, run = runFile } = {},
) {
  if (platform === 'darwin' && (await stat(from)).size >= worthAProgramBytes) {
    try {
      await run('/bin/cp', ['-c', '--', from, to]);
      return;
    } catch {
      await rm(to, { force: true }); // another drive, or one that cannot
    }
  }
  await copyFile(from, to, constants.COPYFILE_FICLONE | constants.COPYFILE_EXCL);
}
