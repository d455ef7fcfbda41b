import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { randomUUID } from 'node:crypto';
import { readlinkSync } from 'node:fs';
import { mkdir, open, readFile, rm, rmdir, stat } from 'node:fs/promises';
import { hostname, uptime } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { readPlain } from '../files/readPlain.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '../files/retryWhileBusy.ts';
import { isAlive } from '../process/isAlive.ts';
import { birthOf } from '../process/processTable.ts';
import { holdsFileLock, withFileLock } from './withFileLock.ts';

export interface LockOptions {
  signal?: AbortSignal;
  /** How long to wait for a holder that lives. */
  limitMs?: number;
  /** What the holder's work has come to. As long as the answer changes, the wait begins anew. */
  progress?: () => Promise<string>;
}

/** What a lock file says of its holder. */
interface Holder {
  pid: number;
  /** Tells the holder from a later process of the same id. */
  born: number;
  machine: Machine;
  /** New with each take. */
  take: string;
  /** One more every few seconds, for those who cannot look at the process. */
  beat: number;
}

/** Names can be shared; two computers of one name that were started in the same moment are not met. */
interface Machine {
  host: string;
  bootedAt: number;
  /** Process ids mean something in their own space only: containers have several. */
  space: string;
}

const beatMs = 3000;
/** A holder on another computer that is silent for so long has ended, or sleeps. */
const silentMs = 15_000;
/** Looking at a stale lock and removing it takes far less. */
const breakingMs = 10_000;
/** Clocks are set while computers run. */
const clockSlackMs = 5000;

/**
 * Runs work while this process alone holds `lock`, a file that exists only meanwhile: also for other computers that share
 * the drive. The lock of a process that has ended is taken over, from another computer's after 15 s of silence. A computer
 * that was put to sleep in the middle of its work has lost the lock when it wakes, without knowing.
 *
 * Taken again inside its own turn, the work runs at once.
 */
export async function withLockFile<Result>(
  lock: string,
  work: () => Result | Promise<Result>,
  { signal, limitMs = 30_000, progress }: LockOptions = {},
): Promise<Result> {
  if (holdsFileLock(lock)) return work();
  return withFileLock(lock, async () => {
    const release = await take(lock, { limitMs, progress, signal });
    try {
      return await work();
    } finally {
      await release();
    }
  });
}

/** Whether somebody holds it at this moment, here or on another computer. */
export async function isLockHeld(lock: string): Promise<boolean> {
  const [text, facts] = await Promise.all([unlessMissing(readPlain(lock)), unlessMissing(stat(lock))]);
  return text !== undefined && facts !== undefined && !(await isLeftBehind(text, Date.now() - facts.mtimeMs));
}

async function take(
  lock: string,
  { limitMs, progress, signal }: LockOptions & { limitMs: number },
): Promise<() => Promise<void>> {
  let began = performance.now();
  let reached: string | undefined;
  let found: string | undefined;
  let unchangedMs = 0;
  for (let pause = 4; ; pause = Math.min(pause * 2, 200)) {
    const release = await place(lock);
    if (release) return release;
    const text = await unlessMissing(readFile(lock, 'utf8'));
    if (text !== found) unchangedMs = 0;
    found = text;
    if (text !== undefined && (await isLeftBehind(text, unchangedMs)) && (await remove(lock, text))) continue;
    reached ??= await progress?.();
    if (performance.now() - began > limitMs) {
      const now = await progress?.();
      if (now === reached) throw new Refusal('Another program is still writing there. Wait for it, then try again.');
      [began, reached] = [performance.now(), now];
    }
    await wait(pause, undefined, { signal });
    // Not by the clock: a computer that wakes up would take its sleep for the holder's silence.
    unchangedMs += pause;
  }
}

/** A lock whose folder was moved meanwhile comes to light again, and nobody holds it. */
const ownTakes = new Set<string>();

/** Nothing when somebody holds it. Every file system makes a new file for one asker only; not all know hard links. */
async function place(lock: string): Promise<(() => Promise<void>) | undefined> {
  const file = await retryWhileBusy(() => open(lock, 'wx', 0o600)).catch((failure: unknown) => {
    if (codeOf(failure) !== 'EEXIST') throw failure;
    return undefined;
  });
  if (!file) return undefined;
  const born = (await birthOf(process.pid)) ?? 0;
  const holder: Holder = { pid: process.pid, born, machine: ownMachine(), take: randomUUID(), beat: 0 };
  // On a full disk the lock stays empty, which must not keep anybody from deleting something.
  const tell = () => file.write(`${JSON.stringify(holder)}\n`, 0).catch(() => undefined);
  await tell();
  ownTakes.add(holder.take);
  const beats = setInterval(() => {
    holder.beat++;
    void tell();
  }, beatMs).unref();
  return async () => {
    clearInterval(beats);
    ownTakes.delete(holder.take);
    await file.close();
    const text = await unlessMissing(readFile(lock, 'utf8'));
    if (text === '' || text?.includes(holder.take)) await rm(lock, { force: true });
  };
}

async function isLeftBehind(text: string, unchangedMs: number): Promise<boolean> {
  const holder = readHolder(text);
  if (!holder || !isThisMachine(holder.machine)) return unchangedMs > silentMs;
  if (!isAlive(holder.pid)) return true;
  if (holder.pid === process.pid) return !ownTakes.has(holder.take);
  // Elsewhere than on Linux the look takes a program.
  if (process.platform !== 'linux' && unchangedMs <= silentMs) return false;
  const born = await birthOf(holder.pid);
  return born === undefined || Math.abs(born - holder.born) > clockSlackMs;
}

function readHolder(text: string): Holder | undefined {
  try {
    const holder = JSON.parse(text) as Partial<Holder>;
    return holder.machine && holder.pid ? (holder as Holder) : undefined;
  } catch {
    return undefined; // being filled, or damaged
  }
}

/** Two who wait can both find a lock stale; the slower one must not remove the lock that the faster has made since. */
async function remove(lock: string, found: string): Promise<boolean> {
  const breaking = `${lock}.breaking`;
  try {
    await mkdir(breaking);
  } catch {
    const made = await unlessMissing(stat(breaking));
    if (made && Date.now() - made.mtimeMs > breakingMs) await rmdir(breaking).catch(() => {});
    return false;
  }
  try {
    if ((await unlessMissing(readFile(lock, 'utf8'))) === found) await rm(lock, { force: true });
    return true;
  } finally {
    await rmdir(breaking).catch(() => {});
  }
}

function ownMachine(): Machine {
  let space = '';
  try {
    if (process.platform === 'linux') space = readlinkSync('/proc/self/ns/pid');
  } catch {
    // a system without such spaces
  }
  return { host: hostname(), bootedAt: Math.round(Date.now() - uptime() * 1000), space };
}

function isThisMachine({ host, bootedAt, space }: Machine): boolean {
  const own = ownMachine();
  return host === own.host && space === own.space && Math.abs(bootedAt - own.bootedAt) < clockSlackMs;
}
