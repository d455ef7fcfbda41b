import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { isBeingWritten } from '@vantora/system/files/isBeingWritten.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { constants, createReadStream, createWriteStream, type Stats } from 'node:fs';
import { chmod, copyFile, rm, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { isCutShort } from './isCutShort.ts';

export interface CopyOptions {
  signal?: AbortSignal | undefined;
  /** The copy begins now; again when the file has changed meanwhile. */
  onBegin?: ((size: number) => void) | undefined;
  onProgress?: ((done: number) => void) | undefined;
  /** The file is still growing: its copy has to wait. */
  onWaiting?: (() => void) | undefined;
}

/** Copying less takes no longer than anybody waits. */
const smallBytes = 32 * 1024 * 1024;
const chunkBytes = 4 * 1024 * 1024;

/** What was last written before this is whole, or never will be. */
const recentMs = 10 * 60_000;
const freshMs = 2000;
const lookMs = 400;
const stillLooks = 5;
/** Some programs never let go of a file that they have written. */
const heldMs = 60_000;
/** Some copies are broken off, and their rest never comes. */
const cutShortMs = 5000;

const isSame = (one: Stats, other: Stats) => one.size === other.size && one.mtimeMs === other.mtimeMs;

/** How long it may stand still before it is taken all the same. */
async function patienceFor(file: string): Promise<number> {
  if (await isBeingWritten(file)) return heldMs;
  return (await isCutShort(file).catch(() => false)) ? cutShortMs : 0;
}

/**
 * A recording or download that somebody is still writing is taken when its writer has let go of it and nothing is missing.
 * Where neither can be known, it has to stand still.
 */
async function whenWhole(file: string, { signal, onWaiting }: CopyOptions): Promise<Stats> {
  let before = await stat(file);
  if (Math.abs(Date.now() - before.mtimeMs) > recentMs) return before;
  const isFresh = Math.abs(Date.now() - before.mtimeMs) < freshMs;
  if (!isFresh && (await patienceFor(file)) === 0) return before;
  for (let still = 0, grew = false; ;) {
    await wait(lookMs, undefined, { ...(signal && { signal }) });
    const now = await stat(file);
    still = isSame(before, now) ? still + 1 : 0;
    grew ||= still === 0;
    before = now;
    const isStill = still > 0 && (!grew || still >= stillLooks);
    if (isStill && still * lookMs > (await patienceFor(file))) return now;
    if (grew || isStill) onWaiting?.();
  }
}

/** Copies a file whole to `to`, which must not be there: at once where the disk can share its blocks. */
export async function takeCopy(file: string, to: string, options: CopyOptions = {}): Promise<void> {
  const { signal, onProgress } = options;
  try {
    for (;;) {
      const facts = await whenWhole(file, options);
      options.onBegin?.(facts.size);
      if (facts.size <= smallBytes) await copyFile(file, to, constants.COPYFILE_FICLONE);
      else await copyLarge(file, to, facts.size, signal, onProgress);
      if (isSame(facts, await stat(file))) break;
    }
    await chmod(to, 0o644); // files of a camera's card may not be changed
  } catch (cause) {
    await rm(to, { force: true });
    signal?.throwIfAborted();
    if (codeOf(cause) !== 'ENOSPC') throw cause;
    throw new Refusal(`The disk is too full for ${basename(file)}. Free some space, then try again.`, { cause });
  }
}

async function copyLarge(
  file: string,
  to: string,
  size: number,
  signal: AbortSignal | undefined,
  onProgress: CopyOptions['onProgress'],
) {
  try {
    return await copyFile(file, to, constants.COPYFILE_FICLONE_FORCE);
  } catch {
    await rm(to, { force: true }); // a refused clone leaves an empty file
  }
  let done = 0;
  async function* counted(chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) {
      done += chunk.length;
      onProgress?.(done / size);
      yield chunk;
    }
  }
  const reading = createReadStream(file, { highWaterMark: chunkBytes });
  // Flushed here, where only the import waits.
  const writing = createWriteStream(to, { highWaterMark: chunkBytes, flush: true });
  await pipeline(reading, counted, writing, { ...(signal && { signal }) });
}
