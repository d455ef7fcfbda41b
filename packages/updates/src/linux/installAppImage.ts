import { retryWhileBusy } from '@vantora/system/files/retryWhileBusy.ts';
import { access, chmod, constants, open, readdir, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { downloadProven, proveFile } from '../install/download.ts';
import { type InstallOrder, checkEntry, commitSwap } from '../install/installStep.ts';
import { withSpace } from '../install/withSpace.ts';
import { FolderNotWritable } from '../updateFailure.ts';

/** Downloads the new file beside the one that runs, and renames it into its place. */
export async function installAppImage(order: InstallOrder): Promise<string> {
  const { dest, log, onProgress, signal, stall } = order;
  const entry = checkEntry(order);
  const folder = dirname(dest);
  await access(folder, constants.W_OK).catch((failure: unknown) => {
    throw new FolderNotWritable(folder, failure);
  });
  const prefix = `.${basename(dest)}.update-`;
  const file = join(folder, prefix + entry.sha256.slice(0, 16));
  for (const name of await readdir(folder))
    if (name.startsWith(prefix) && join(folder, name) !== file)
      await rm(join(folder, name), { recursive: true, force: true });
  try {
    await downloadProven({ entry, file, onProgress, log, signal, stall });
    await chmod(file, 0o755);
    await flush(file);
  } catch (failure) {
    throw await withSpace(failure, { bytes: entry.bytes, dest });
  }
  await commitSwap(async () => {
    await proveFile(file, entry);
    await retryWhileBusy(() => rename(file, dest));
  }, order);
  log(`install: installed ${entry.build} at ${dest}`);
  return dest;
}

/** After a power cut the new name must not lead to an empty file. */
async function flush(path: string): Promise<void> {
  const file = await open(path);
  await file.sync().finally(() => file.close());
}
