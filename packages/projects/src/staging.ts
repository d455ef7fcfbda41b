import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { lstat, mkdir, mkdtemp, readFile, readdir, rm, rmdir, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

import { isCompositionFolder, namesIn } from './projectFolder.ts';
import { storageSentence, storageState } from './storageState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

const stagingPrefix = '.vantora-staging-';
const markerName = '.vantora-staging';
/** Holds the path that the finished project is moved to, until the list knows it. */
const placingName = '.vantora-placing';
const markerVersion = 'vantora-staging-v2';
/** Start times are read from the system's clock ticks. */
const clockSlackMs = 2000;

const live = new Set<string>();

/** A hidden folder beside where a project will stand; nobody sees the project before it is whole. */
export async function makeStaging(root: string): Promise<string> {
  let staging: string;
  try {
    await mkdir(root, { recursive: true });
    staging = await mkdtemp(join(root, `${stagingPrefix}${process.pid}-`));
  } catch (failure) {
    const { state } = await storageState(root);
    throw state === 'missing' ? new Refusal(storageSentence(root, state)!, { cause: failure }) : failure;
  }
  live.add(staging);
  try {
    const lines = [markerVersion, process.pid, basename(staging)];
    await writeFile(join(staging, markerName), lines.map((line) => `${line}\n`).join(''), { flag: 'wx' });
    return staging;
  } catch (failure) {
    await removeStaging(staging);
    throw failure;
  }
}

export async function notePlacing(staging: string, to: string): Promise<void> {
  await writeFile(join(staging, placingName), to);
}

/** What cannot be removed now is swept at the next launch. */
export async function removeStaging(staging: string): Promise<void> {
  await rm(staging, { recursive: true, force: true, maxRetries: 3 }).catch((failure) => noteError(failure, 'staging'));
  live.delete(staging);
}

/**
 * Removes what creations left behind when the app was killed, but nothing that a running copy of the app builds. A
 * project that was in place already, and in no list yet, is given to `adopt`.
 */
export async function sweepStaleStaging(root: string, adopt: (path: string) => Promise<void>): Promise<void> {
  const names = (await unlessMissing(readdir(root), [])).filter((name) => name.startsWith(stagingPrefix));
  if (!names.length) return;
  const processes = await listProcesses();
  for (const name of names) {
    const staging = join(root, name);
    const pid = Number(name.slice(stagingPrefix.length).split('-')[0]);
    const maker = processes.find((row) => row.pid === pid);
    const madeAt = (await lstat(staging)).birthtimeMs;
    const isMaking = maker && pid !== process.pid && maker.startedAt <= madeAt + clockSlackMs;
    if (live.has(staging) || isMaking) continue;
    const marker = join(staging, markerName);
    const text = await unlessMissing(readFile(marker, 'utf8'), '');
    if (text.startsWith(`${markerVersion}\n`)) {
      const placed = await unlessMissing(readFile(join(staging, placingName), 'utf8'), '');
      // The folder may be a stranger's: it names nothing but what was built beside it.
      if (dirname(placed) === root && isCompositionFolder(await namesIn(placed))) await adopt(placed);
      await removeStaging(staging);
    }
    // Killed before the marker was written: nothing else is in it. What holds more is not ours.
    else if (text === '') await rm(marker, { force: true }).then(() => rmdir(staging).catch(() => {}));
  }
}
