import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

import { prunedName } from './unsearchedFolders.ts';

/** A render that somebody started in a terminal leaves its finished picture alone while it mixes the sound. */
const abandonedAfterMs = 3_600_000;
const mostFolders = 500;

/** Removes the hidden files of writes that a kill has cut short. Never fails. */
export async function sweepHalfWritten(project: string, now = Date.now()): Promise<void> {
  const folders = [project];
  for (const folder of folders) {
    for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
      const path = join(folder, entry.name);
      if (entry.isDirectory() && !prunedName(entry.name) && folders.length < mostFolders) folders.push(path);
      if (!entry.isFile() || !isTemporaryName(entry.name)) continue;
      const facts = await lstat(path).catch(() => undefined);
      if (facts && now - facts.ctimeMs > abandonedAfterMs) await rm(path).catch(() => {});
    }
  }
}
