import { randomUUID } from 'node:crypto';
import { mkdir, readFile, rm, rmdir, stat } from 'node:fs/promises';
import { hostname } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import { codeOf, unlessMissing } from '../files/retryWhileBusy.ts';
import { writeWhole } from '../files/writeWhole.ts';
import { listProcesses } from '../process/processTable.ts';
import { holdsFileLock, withFileLock } from './withFileLock.ts';

export interface LockOptions {
  signal?: AbortSignal;
  /** How long to wait for a holder that lives. */
  limitMs?: number;
}

/** What a lock file says of its holder. With the start, a reused process id is told from the holder. */
interface Holder {
  pid: number;
  startedAt: number;
  host: string;
  /** New with each take. */
  take: string;
}

/** After this time the lock of another computer, on a shared drive, counts as left behind. */
const foreignLockMs = 10 * 60_000;
/** Filling a new lock, or looking at a stale one and removing it, takes far less. */
const momentMs = 10_000;

/**
 * Runs work while this process alone holds `lock`, a file that exists only meanwhile. The lock of a process that has
 * ended is taken over. Taken again inside its own turn, the work runs at once.
 */
export async function withLockFile<Result>(
  lock: string,
  work: () => Result | Promise<Result>,
  { signal, limitMs = 30_000 }: LockOptions = {},
): Promise<Result> {
  if (holdsFileLock(lock)) return work();
  return withFileLock(lock, async () => {
    const deadline = Date.now() + limitMs;
    for (let pause = 10; !(await place(lock)); pause = Math.min(pause * 2, 200)) {
      if (Date.now() > deadline)
        throw new Refusal('Another program is still writing there. Wait for it, then try again.');
      if (!(await removeStale(lock))) await wait(pause, undefined, { signal });
    }
    try {
      return await work();
    } finally {
      await rm(lock, { force: true });
    }
  });
}

async function place(lock: string) {
  const holder: Holder = { pid: process.pid, startedAt: await ownStart(), host: hostname(), take: randomUUID() };
  try {
    await writeWhole(lock, JSON.stringify(holder), { exclusive: true, mode: 0o600 });
    return true;
  } catch (failure) {
    if (codeOf(failure) === 'EEXIST') return false;
    throw failure;
  }
}

/** Two who wait can both find a lock stale; the slower one must not remove the lock that the faster has made since. */
async function removeStale(lock: string): Promise<boolean> {
  const found = await look(lock);
  if (!found) return true;
  if (!(await isStale(found))) return false;
  const breaking = `${lock}.breaking`;
  try {
    await mkdir(breaking);
  } catch {
    const made = await unlessMissing(stat(breaking));
    if (made && Date.now() - made.mtimeMs > momentMs) await rmdir(breaking).catch(() => {});
    return false;
  }
  try {
    if ((await look(lock))?.text === found.text) await rm(lock, { force: true });
    return true;
  } finally {
    await rmdir(breaking).catch(() => {});
  }
}

async function look(lock: string) {
  const [text, facts] = await Promise.all([unlessMissing(readFile(lock, 'utf8')), unlessMissing(stat(lock))]);
  return text === undefined || !facts ? undefined : { text, ageMs: Date.now() - facts.mtimeMs };
}

async function isStale({ text, ageMs }: { text: string; ageMs: number }) {
  let holder: Partial<Holder>;
  try {
    holder = JSON.parse(text) as Partial<Holder>;
  } catch {
    return ageMs > momentMs;
  }
  if (holder.host !== hostname()) return ageMs > foreignLockMs;
  const start = (await listProcesses()).find((row) => row.pid === holder.pid)?.startedAt;
  return start === undefined || Math.abs(start - Number(holder.startedAt)) > 1000;
}

let ownStartRead: Promise<number> | undefined;

function ownStart() {
  return (ownStartRead ??= listProcesses().then((rows) => rows.find((row) => row.pid === process.pid)?.startedAt ?? 0));
}
