import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { constants } from 'node:fs';
import { lstat, open } from 'node:fs/promises';

/** Opens a file in a place that an agent can write to: a link there could lead anywhere, also a hard one. */
export async function openPlainFile(path: string, flags: number = constants.O_RDONLY, mode?: number) {
  const refusal = new Refusal(`${path} is not a plain file.`);
  if ((await lstat(path).catch(() => undefined))?.isSymbolicLink()) throw refusal;
  // Without waiting: a pipe would never open.
  const handle = await open(path, flags | constants.O_NOFOLLOW | constants.O_NONBLOCK, mode).catch(
    (failure: unknown) => {
      throw ['ELOOP', 'ENXIO', 'ENODEV'].includes(codeOf(failure) ?? '') ? refusal : failure;
    },
  );
  try {
    const [opened, named] = await Promise.all([handle.stat(), lstat(path)]);
    if (!opened.isFile() || opened.nlink !== 1 || opened.dev !== named.dev || opened.ino !== named.ino) throw refusal;
    return { handle, opened };
  } catch (failure) {
    await handle.close();
    throw failure;
  }
}
