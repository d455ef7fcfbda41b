/*
 * Measures the folders of each storage kind and empties those kinds that may be cleared. Callers
 * of `read` share one remembered count until they ask for it again or `clear` drops it.
 */
import type { StorageUsage } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { rm } from 'node:fs/promises';

import { walkPaths } from '../walk/walkPaths.ts';

export interface StorageKind extends Pick<StorageUsage['kinds'][number], 'id' | 'yours'> {
  paths: string[];
  /** The app makes them again when it needs them. */
  clearable?: true;
}

/** How much room each kind of the app's folders takes. `busy` names work that may be using them: "the export". */
export function createStorageUsage(kinds: () => StorageKind[], busy: () => string | undefined, measure = walkPaths) {
  let known: Promise<StorageUsage> | undefined;

  async function count(): Promise<StorageUsage> {
    const all = kinds();
    const measures = await measure(all.flatMap(({ paths }) => paths));
    // Takes the measures off the front, so they must come one for each path and in the same order.
    // With kinds of two paths and one path, the first takes two measures and the second finds its
    // own in front.
    const bytesOf = (paths: string[]) => measures.splice(0, paths.length).reduce((sum, { bytes }) => sum + bytes, 0);
    return { kinds: all.map(({ id, yours, paths }) => ({ id, yours, bytes: bytesOf(paths) })), checkedAt: Date.now() };
  }

  function read(again = false): Promise<StorageUsage> {
    if (known && !again) return known;
    const counting = (known = count());
    // A failed count is forgotten so that the next `read` tries again, unless a newer count has
    // taken its place already.
    counting.catch(() => known === counting && (known = undefined));
    return counting;
  }

  return {
    read,
    async clear(id: unknown): Promise<StorageUsage> {
      // The id only chooses among the known kinds; the paths to remove come from the kind itself.
      const kind = kinds().find((each) => each.id === id);
      if (!kind?.clearable) throw new Refusal("Storage doesn't clear this.");
      const work = busy();
      if (work) throw new Refusal(`Clear after ${work} finishes: it may be using these files.`);
      known = undefined;
      for (const path of kind.paths) await rm(path, { recursive: true, force: true, maxRetries: 3 });
      return read(true);
    },
  };
}
