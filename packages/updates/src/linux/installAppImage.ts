import { hashOfFile } from '@vantora/system/files/contentVersion.ts';
import { retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { access, chmod, constants, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { type WholeEntry, downloadProven, lengthOf, proveFile } from '../install/download.ts';
import { type InstallOrder, checkEntry, commitSwap } from '../install/installStep.ts';
import { withSpace } from '../install/withSpace.ts';
import { FolderNotWritable, UpdateFailure } from '../updateFailure.ts';

/** Downloads the new file beside the one that runs, and renames it into its place. */
export async function installAppImage(order: InstallOrder): Promise<string> {
  const { dest, log, signal } = order;
  const entry = checkEntry(order);
  const folder = dirname(dest);
  await access(folder, constants.W_OK).catch((failure: unknown) => {
    throw new FolderNotWritable(folder, failure);
  });
  const prefix = `.${basename(dest)}.update-`;
  const file = join(folder, prefix + entry.sha256.slice(0, 16));
  // Another copy may run from the same file, with a data folder of its own: one of them downloads, for both.
  const lock = join(folder, `.${basename(dest)}.updating`);
  const inTurn = (work: () => Promise<void>) =>
    withLockFile(lock, work, { signal, progress: async () => String(await lengthOf(file)) });
  await inTurn(async () => {
    if (!(await isInPlace(dest, entry))) await fetchBeside({ file, prefix }, entry, order);
  });
  const swap = () =>
    inTurn(async () => {
      if (await isInPlace(dest, entry)) return rm(file, { force: true });
      await proveFile(file, entry);
      await retryWhileBusy(() => rename(file, dest));
    });
  await commitSwap(swap, order);
  log(`install: installed ${entry.build} at ${dest}`);
  return dest;
}

async function fetchBeside(
  { file, prefix }: { file: string; prefix: string },
  entry: WholeEntry,
  { dest, log, onProgress, signal, stall }: InstallOrder,
): Promise<void> {
  const folder = dirname(file);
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
}

/** Whether another copy has put it there. One that was moved away while it ran must not come to life at its old place. */
async function isInPlace(dest: string, { bytes, sha256 }: WholeEntry): Promise<boolean> {
  const facts = await unlessMissing(stat(dest));
  if (!facts) throw new UpdateFailure('other', `${dest} is not there any more`, { detail: 'moved' });
  return facts.size === bytes && (await hashOfFile(dest)) === sha256;
}

/** After a power cut the new name must not lead to an empty file. */
async function flush(path: string): Promise<void> {
  const file = await open(path);
  await file.sync().finally(() => file.close());
}
