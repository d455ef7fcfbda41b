import { refuseTakenOutput } from '@vantora/studio-server/files/renderOutputs.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { isAlive } from '@vantora/system/process/isAlive.ts';
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, open, readdir, readlink, realpath, rename, rm } from 'node:fs/promises';
import { hostname } from 'node:os';
import { dirname, join } from 'node:path';
import type { Format } from './formats.ts';

/**
 * Named as all that is still being written, so listings and watches leave it out; then where its process runs, and its
 * id.
 */
const scratchName = /^\.[\da-f-]{36}\.tmp\.render-([\da-f]{8})-(\d+)$/;
/** Whether a process of another computer or sandbox lives cannot be asked. */
const abandonedMs = 24 * 60 * 60_000;

/**
 * Has a film made in a hidden folder beside its place, where there is room for its parts too: the mix of an hour takes two
 * gigabytes. `make` gets that folder and the file to write. Pictures become a new folder; every other film is one file,
 * which is replaced in one step.
 */
export async function writeInScratch(
  output: string,
  format: Format,
  make: (scratch: string, file: string) => Promise<void>,
): Promise<void> {
  const target = await unlessMissing(realpath(output), output);
  await refuseTakenOutput(target, format);
  const here = await whereIdsHold();
  await removeAbandoned(dirname(target), here);
  const scratch = join(dirname(target), `.${randomUUID()}.tmp.render-${here}-${process.pid}`);
  const film = join(scratch, `film.${format}`);
  try {
    await mkdir(format === 'png' ? film : scratch, { recursive: true });
    await make(scratch, format === 'png' ? join(film, 'frame-%06d.png') : film);
    if (format === 'png') return await rename(film, target);
    // Writing it to the disk for good takes seconds. Meanwhile it stays in the scratch folder, which is cleared after a
    // kill.
    const file = await open(film, 'r+');
    await file.sync().finally(() => file.close());
    await replaceWhole(target, (temporary) => rename(film, temporary));
  } finally {
    await rm(scratch, { recursive: true, force: true, maxRetries: 3 });
  }
}

/** A process id means something on one computer only, and on Linux in one sandbox. */
async function whereIdsHold(): Promise<string> {
  return contentHash(hostname() + (await readlink('/proc/self/ns/pid').catch(() => ''))).slice(0, 8);
}

/** What renders left that were killed. Never fails. */
async function removeAbandoned(folder: string, here: string) {
  for (const name of await readdir(folder).catch(() => [])) {
    const [, where, pid] = scratchName.exec(name) ?? [];
    if (!where) continue;
    const scratch = join(folder, name);
    const isDead = where === here && !isAlive(Number(pid));
    if (isDead || Date.now() - (await lastWrite(scratch).catch(() => Infinity)) > abandonedMs)
      await rm(scratch, { recursive: true, force: true }).catch(() => {});
  }
}

async function lastWrite(scratch: string): Promise<number> {
  const facts = await Promise.all(['', ...(await readdir(scratch))].map((name) => lstat(join(scratch, name))));
  return Math.max(...facts.map(({ mtimeMs }) => mtimeMs));
}
