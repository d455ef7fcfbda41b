import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const keptMs = 24 * 3600_000;
const mostBytes = 20 * 1e9;
const longestHoldMs = 24 * 3600_000;

export interface CompareFoldersHost {
  /** The agent's job is over, or nobody knows it. */
  hasJobEnded: (jobId: string) => boolean;
  holdPollMs?: number;
  /** The folder is about to go. */
  onRemove: (folder: Folder) => void;
}

interface Hold {
  since: number;
  jobId: string | null;
}

/** Folders for a while, each with the versions that one comparison shows. An agent may need them for longer than the page. */
export function createCompareFolders(root: Folder, { hasJobEnded, holdPollMs = 5_000, onRemove }: CompareFoldersHost) {
  const held = new Map<Folder, Hold>();
  const inUse = new Set<Folder>();
  let timer: NodeJS.Timeout | undefined;

  async function remove(folder: Folder): Promise<void> {
    onRemove(folder);
    await rm(folder, { recursive: true, force: true });
  }
  function look() {
    for (const [folder, { jobId, since }] of held) {
      if (Date.now() - since < longestHoldMs && (jobId === null || !hasJobEnded(jobId))) continue;
      drop(folder);
      remove(folder).catch((failure: unknown) => console.warn('[sync] Zibbo’s copies:', failure));
    }
  }
  function drop(folder: Folder) {
    held.delete(folder);
    if (held.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  }

  return {
    remove,
    drop,
    isHeld: (folder: Folder) => held.has(folder),
    hold(folder: Folder, jobId: string | null) {
      const before = held.get(folder);
      held.set(folder, { since: before?.since ?? Date.now(), jobId: jobId ?? before?.jobId ?? null });
      timer ??= setInterval(look, holdPollMs).unref();
    },
    /** Nothing sweeps the folder meanwhile. */
    async use<Result>(folder: Folder, work: () => Promise<Result>): Promise<Result> {
      inUse.add(folder);
      try {
        return await work();
      } finally {
        inUse.delete(folder);
      }
    },
    /** What pages that were closed hard have left: the old ones, then the oldest until the rest is small enough. */
    async sweep(): Promise<void> {
      const left: { folder: Folder; touchedAt: number; bytes: number }[] = [];
      for (const project of await unlessMissing(readdir(root), [])) {
        for (const session of await readdir(join(root, project))) {
          const folder = join(root, project, session);
          if (held.has(folder) || inUse.has(folder)) continue;
          // One that is being closed may go while it is looked at.
          const found = await unlessMissing(measure(folder));
          if (!found) continue;
          if (Date.now() - found.touchedAt > keptMs) await remove(folder);
          else left.push({ folder, ...found });
        }
      }
      let total = left.reduce((sum, { bytes }) => sum + bytes, 0);
      for (const { bytes, folder } of left.toSorted((one, other) => one.touchedAt - other.touchedAt)) {
        if (total <= mostBytes) return;
        await remove(folder);
        total -= bytes;
      }
    },
    end: () => clearInterval(timer),
  };
}

async function measure(folder: Folder): Promise<{ touchedAt: number; bytes: number }> {
  const { mtimeMs } = await stat(folder);
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => stat(join(entry.parentPath, entry.name)));
  return { touchedAt: mtimeMs, bytes: (await Promise.all(files)).reduce((sum, { size }) => sum + size, 0) };
}
