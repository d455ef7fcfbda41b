/*
 * Keeps asking how a send stands while its status is 'finishing', with growing pauses in between.
 * The asking stops at another status, when a move or an operation takes the project over, after
 * the last pass, or with `end`. `waiting` holds the projects that are being asked about, so `hear`
 * begins nothing twice.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { EngineCore } from './engineCore.ts';

const mostPasses = 30;
const [firstPauseMs, longestPauseMs] = [5000, 300_000];

/** Asks on for sends that the service is still looking at, when nobody else does. */
export function createFinishing(
  { moving, running }: Pick<EngineCore, 'moving' | 'running'>,
  confirm: (project: Folder) => Promise<SyncStatus>,
) {
  const waiting = new Set<Folder>();
  const ending = new AbortController();

  async function waitOut(project: Folder) {
    for (let pass = 0; pass < mostPasses; pass++) {
      if (moving.has(project) || running.has(project)) return;
      if ((await confirm(project)).at !== 'finishing') return;
      // Passes 0 to 5 pause 5, 10, 20, 40, 80 and 160 s; from pass 6 on, 320 s is cut to 300.
      const pauseMs = Math.min(firstPauseMs * 2 ** pass, longestPauseMs);
      await wait(pauseMs, undefined, { ref: false, signal: ending.signal });
    }
  }

  return {
    hear(project: Folder, status: SyncStatus) {
      if (status.at !== 'finishing' || running.has(project) || waiting.has(project) || ending.signal.aborted) return;
      waiting.add(project);
      void waitOut(project)
        .catch((failure: unknown) => {
          if (!ending.signal.aborted) console.warn("[sync] waiting out a send's verification:", failure);
        })
        .finally(() => waiting.delete(project));
    },
    end: () => ending.abort(),
  };
}
