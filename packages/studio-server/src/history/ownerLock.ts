import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { mkdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

export interface Owner {
  pid: number;
  /** Where the owner serves the project; empty when it serves none. */
  url: string;
  /** Milliseconds since the epoch. */
  lockedAt: number;
}

export class OwnedElsewhereError extends Error {
  override name = 'OwnedElsewhereError';
  readonly owner: Partial<Owner>;
  constructor(owner: Partial<Owner>) {
    super(`Another program (process ${owner.pid ?? 'unknown'}) has this project's history open.`);
    this.owner = owner;
  }
}

const pidFile = (folder: string) => join(folder, 'owner.pid');
const urlFile = (folder: string) => join(folder, 'owner-url.json');
const pollMs = 50;
/** Clocks and process tables agree on a process's start to about a second. */
const startSlackMs = 2000;

/** Nothing unless both files name the same process. */
export async function readOwner(folder: string): Promise<Owner | undefined> {
  try {
    const [pid, address, facts] = await Promise.all([
      readFile(pidFile(folder), 'utf8'),
      readJsonOr(urlFile(folder), undefined) as Promise<{ pid?: unknown; url?: unknown } | undefined>,
      stat(pidFile(folder)),
    ]);
    if (!/^\d+$/.test(pid) || Number(pid) !== address?.pid || typeof address.url !== 'string') return undefined;
    return { pid: Number(pid), url: address.url, lockedAt: facts.mtimeMs };
  } catch {
    return undefined;
  }
}

/** A process that took the number later than the lock was made is another one. */
async function isHeld(folder: string): Promise<boolean> {
  const [text, facts] = await Promise.all([
    unlessMissing(readFile(pidFile(folder), 'utf8')),
    unlessMissing(stat(pidFile(folder))),
  ]);
  if (text === undefined || !facts) return false;
  const holder = (await listProcesses()).find(({ pid }) => pid === Number(text));
  return holder !== undefined && !((holder.startedAt ?? 0) > facts.mtimeMs + startSlackMs);
}

async function claim(folder: string): Promise<boolean> {
  try {
    // Whole from the first moment on: who finds the file can read whose it is.
    await writeWhole(pidFile(folder), String(process.pid), { exclusive: true });
    return true;
  } catch (failure) {
    if (codeOf(failure) !== 'EEXIST') throw failure;
  }
  if (await isHeld(folder)) return false;
  // Two who both find the lock stale must not remove the one that the faster has made since.
  await withLockFile(join(folder, 'owner.clearing'), async () => {
    if (!(await isHeld(folder))) await rm(pidFile(folder), { force: true });
  });
  return claim(folder);
}

/** Gives a folder one owning process. Answers the release, which acts once. */
export async function takeOwnerLock(folder: string, waitMs: number, url = ''): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  const deadline = Date.now() + waitMs;
  while (!(await claim(folder))) {
    if (Date.now() >= deadline)
      throw new OwnedElsewhereError(
        (await readOwner(folder)) ?? { pid: Number(await unlessMissing(readFile(pidFile(folder), 'utf8'))) },
      );
    await wait(pollMs);
  }
  try {
    await writeJson(urlFile(folder), { pid: process.pid, url });
  } catch (failure) {
    await rm(pidFile(folder), { force: true });
    throw failure;
  }
  let released = false;
  return async () => {
    if (released) return;
    released = true;
    if ((await unlessMissing(readFile(pidFile(folder), 'utf8'))) !== String(process.pid)) return;
    await rm(urlFile(folder), { force: true });
    await rm(pidFile(folder), { force: true });
  };
}
