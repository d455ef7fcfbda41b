/*
 * Goes through the history folders under a root one by one and removes those that `goneProject`
 * finds abandoned. A failure with one folder goes to `onError` and the walk continues.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { identityOf } from './historyFolder.ts';
import { readOwner } from './ownerLock.ts';

const goneDays = 90;

export interface PruneOptions {
  now?: number;
  dryRun?: boolean;
  budgetMs?: number;
  onError?: (failure: unknown) => void;
}

/**
 * Removes the histories of projects that were deleted long ago. A project on a drive that is not connected is not gone:
 * the folder that held it must still be there.
 */
export async function pruneHistories(
  root: Folder,
  { now = Date.now(), dryRun = false, budgetMs = Infinity, onError = () => undefined }: PruneOptions = {},
): Promise<{ pruned: { home: Folder; dir: Folder }[]; finished: boolean }> {
  const began = performance.now();
  const pruned: { home: Folder; dir: Folder }[] = [];
  for (const name of (await unlessMissing(readdir(root))) ?? []) {
    // Checked only between folders, so a slow removal can overrun the budget. `finished: false`
    // means that some folders were not looked at.
    if (performance.now() - began >= budgetMs) return { pruned, finished: false };
    const home = join(root, name);
    try {
      const dir = await goneProject(home, now);
      if (dir === undefined) continue;
      if (!dryRun) await rm(home, { recursive: true, force: true });
      // Reached after the removal, so a failed one is not reported; a dry run lists what would go.
      pruned.push({ home, dir });
    } catch (failure) {
      onError(failure);
    }
  }
  return { pruned, finished: true };
}

async function goneProject(home: Folder, now: number): Promise<Folder | undefined> {
  const record = (await readJsonOr(join(home, 'project.json'), undefined)) as
    | { dir?: unknown; ino?: unknown }
    | undefined;
  const log = await unlessMissing(stat(join(home, 'log.jsonl')));
  // Age counts from the last write to the log: 90 × 86,400,000 ms is 7,776,000,000 ms. Without a
  // log or a recorded path the history stays.
  if (typeof record?.dir !== 'string' || !log || now - log.mtimeMs < goneDays * 86_400_000) return undefined;
  if (await readOwner(home)) return undefined;
  const [project, parent] = [await identityOf(record.dir), await identityOf(dirname(record.dir))];
  // Another folder now at the same path has a different `ino`, so the recorded project counts as
  // gone too.
  return parent && project?.ino !== record.ino ? record.dir : undefined;
}
