import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { QuitMark } from '../quit/quit.ts';

interface Run {
  at: string;
  pid: number;
  /** How far its quit has come. */
  quitMark?: QuitMark;
}

/** A file that lies there while the app runs: found at a start, it tells that the run `before` had no proper end. */
export async function markRun(file: string) {
  const before = ((await readJsonOr(file, null).catch(() => null)) ?? undefined) as Run | undefined;
  const run: Run = { at: new Date().toISOString(), pid: process.pid };
  // On a full disk nobody learns of a crash, but the app starts: the person frees space with it.
  let written = writeJson(file, run).catch((failure: unknown) => noteError(failure, 'runMarker'));
  let isOver = false;
  await written;
  return {
    before,
    noteQuit(quitMark: QuitMark) {
      if (!isOver) written = written.then(() => writeJson(file, { ...run, quitMark })).catch(() => {});
    },
    async end() {
      isOver = true;
      await written;
      await rm(file, { force: true });
    },
  };
}

/** Removes the files that a run which was cut off was just writing. */
export async function sweepHalfWritten(folder: string): Promise<void> {
  for (const name of (await readdir(folder)).filter(isTemporaryName)) {
    const facts = await stat(join(folder, name)).catch(() => undefined);
    if (facts && facts.mtimeMs < performance.timeOrigin) await rm(join(folder, name), { force: true });
  }
}
