import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { rm } from 'node:fs/promises';

/** A file that lies there while the app runs: found at a start, it tells that the run before had no proper end. */
export async function markRun(file: string): Promise<{ wasCutOff: boolean; end: () => Promise<void> }> {
  const before = await readJsonOr(file, null).catch(() => null);
  await writeJson(file, { at: new Date().toISOString(), pid: process.pid });
  return { wasCutOff: before !== null, end: () => rm(file, { force: true }) };
}
