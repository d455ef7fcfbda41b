import { type WalkCache, openWalkCache } from './walkCache.ts';
import { walkFolders } from './walkFolders.ts';
import type { WalkFinds, WalkPlan, WalkStats } from './walkMessages.ts';
import { rulesKeyOf } from './walkPlan.ts';
import { type WatchTree, watchHomeFolders, watchRootsOf } from './walkWatches.ts';

/** Watches miss things without saying so, as while the computer sleeps. */
const trustedForMs = 6 * 60 * 60_000;

/** Walks one after the other, each with what the cache and the watches know from those before. */
export function createWalkMemory(start?: WatchTree) {
  let cache: WalkCache | undefined;
  let watches: ReturnType<typeof watchHomeFolders> | undefined;
  let watched = '';
  /** The cache held every folder as it was when the watches began to tell. */
  let isCoherent = false;
  let isWalking = false;
  let doubtedAt = 0;

  function dropCache(failure?: unknown) {
    if (failure) console.error("[search] the walk's cache cannot be used:", (failure as Error).message);
    try {
      cache?.close();
    } catch {
      // It is closed already.
    }
    cache = undefined;
  }

  function openCache(plan: WalkPlan) {
    if (cache?.file === plan.cache && cache.rulesKey === rulesKeyOf(plan)) return;
    dropCache();
    isCoherent = false;
    try {
      if (plan.cache) cache = openWalkCache(plan.cache, rulesKeyOf(plan));
    } catch (failure) {
      dropCache(failure);
    }
  }

  return async (plan: WalkPlan, onFind: (finds: WalkFinds) => void): Promise<WalkStats> => {
    const folders = await watchRootsOf(plan);
    const key = JSON.stringify([plan, folders]);
    if (key !== watched || !watches?.trusted) {
      watches?.stop();
      [watched, isCoherent] = [key, false];
      const isKnown = (folder: string) => isWalking || cache?.has(folder) === true;
      watches = watchHomeFolders(plan, folders, isKnown, start && { start });
    }
    if (Date.now() - doubtedAt > trustedForMs) [doubtedAt, isCoherent] = [Date.now(), false];
    openCache(plan);

    const taken = watches.take();
    const changes = isCoherent ? taken : undefined;
    // Should this walk fail, nobody knows which of them it has followed.
    [isWalking, isCoherent] = [true, false];
    const stats = await walkFolders(plan, { cache, changes, onFind }).finally(() => (isWalking = false));
    // A walk that stopped early has taken changes of folders that it never came to.
    isCoherent = watches.trusted && !stats.truncated;
    try {
      cache?.finish(!stats.truncated);
    } catch (failure) {
      dropCache(failure);
    }
    return stats;
  };
}
