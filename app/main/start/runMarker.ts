import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** A file that lies there while the app runs: found at a start, it tells that the run before had no proper end. */
export async function markRun(file: string): Promise<{ wasCutOff: boolean; end: () => Promise<void> }> {
  const before = await readJsonOr(file, null).catch(() => null);
  await writeJson(file, { at: new Date().toISOString(), pid: process.pid });
  return { wasCutOff: before !== null, end: () => rm(file, { force: true }) };
}

/** Removes the files that a run which was cut off was just writing. */
export async function sweepHalfWritten(folder: string): Promise<void> {
  for (const name of (await readdir(folder)).filter(isTemporaryName)) {
    const facts = await stat(join(folder, name)).catch(() => undefined);
    if (facts && facts.mtimeMs < performance.timeOrigin) await rm(join(folder, name), { force: true });
  }
}
