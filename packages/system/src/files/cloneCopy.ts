import { constants, copyFile } from 'node:fs/promises';

import { replaceWhole } from './writeWhole.ts';

/**
 * Copies a file whole, in no time and space where the file system can share the blocks. An existing file is never
 * replaced: that fails with `EEXIST`.
 */
export async function cloneCopy(from: string, to: string): Promise<void> {
  await replaceWhole(to, (temporary) => copyFile(from, temporary, constants.COPYFILE_FICLONE), { exclusive: true });
}
