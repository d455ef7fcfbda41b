import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { listProcesses } from '@vantora/system/process/processTable.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { lstat, mkdir, mkdtemp, readFile, readdir, rm, rmdir, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { storageSentence, storageState } from './storageState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

const stagingPrefix = '.vantora-staging-';
const markerName = '.vantora-staging';
const markerVersion = 'vantora-staging-v2';
/** Start times are read from the system's clock ticks. */
const clockSlackMs = 2000;

const live = new Set<string>();

/** A hidden folder beside where a project will stand; nobody sees the project before it is whole. */
export async function makeStaging(root: string): Promise<string> {
  let staging: string;
  try {
    await mkdir(root, { recursive: true });
    staging = await mkdtemp(join(root, stagingPrefix));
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

/** What cannot be removed now is swept at the next launch. */
export async function removeStaging(staging: string): Promise<void> {
  await rm(staging, { recursive: true, force: true, maxRetries: 3 }).catch((failure) => noteError(failure, 'staging'));
  live.delete(staging);
}

/** Removes what creations left behind when the app was killed, but nothing that a running copy of the app builds. */
export async function sweepStaleStaging(root: string): Promise<void> {
  const names = (await unlessMissing(readdir(root), [])).filter((name) => name.startsWith(stagingPrefix));
  if (!names.length) return;
  const processes = await listProcesses();
  for (const name of names) {
    const staging = join(root, name);
    if (live.has(staging)) continue;
    const marker = join(staging, markerName);
    const text = await unlessMissing(readFile(marker, 'utf8'), '');
    const [version, pid, own] = text.split('\n');
    if (version !== markerVersion || own !== name) {
      // Killed before the marker was written: nothing else is in it. What holds more is not ours.
      const isAbandoned = text === '' && Date.now() - (await lstat(staging)).mtimeMs > clockSlackMs;
      if (isAbandoned) await rm(marker, { force: true }).then(() => rmdir(staging).catch(() => {}));
      continue;
    }
    const maker = processes.find((row) => row.pid === Number(pid));
    const madeAt = (await lstat(marker)).mtimeMs;
    const isMaking = maker && Number(pid) !== process.pid && maker.startedAt <= madeAt + clockSlackMs;
    if (!isMaking) await removeStaging(staging);
  }
}
