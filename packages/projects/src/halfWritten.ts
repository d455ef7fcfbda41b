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
      if (entry.isSymbolicLink() || !isTemporaryName(entry.name)) continue;
      // A render keeps its parts in a folder of such a name.
      const parts = entry.isDirectory() ? await readdir(path).catch(() => []) : [];
      const facts = await Promise.all(['', ...parts].map((name) => lstat(join(path, name)).catch(() => undefined)));
      if (facts.every((one) => one && now - one.ctimeMs > abandonedAfterMs))
        await rm(path, { recursive: true }).catch(() => {});
    }
  }
}
