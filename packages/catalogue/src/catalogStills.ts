import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

export interface StillParts {
  root: string;
  /** Changes with the item's installed copy; nothing while there is none. */
  contentKey: (name: string) => Promise<string | undefined>;
  /** Installs the item and takes its picture, as PNG. */
  capture: (name: string) => Promise<Uint8Array>;
  log: (line: string) => void;
}

interface StillRecord {
  key?: string;
  failure?: { key: string | undefined; at: Epoch; reason: string };
}

const failureHoldsMs = 60 * 60_000;
/** An item's name is that of its folder, so it must lead nowhere else. */
export const isItemName = (name: string) => /^[a-z\d][\w.-]{0,127}$/i.test(name);

/** The pictures on the catalogue's cards, a folder for each item. One is made again only when its item has changed. */
export function createCatalogStills({ root, contentKey, capture, log }: StillParts) {
  const recordFile = (name: string) => join(root, name, 'still.json');
  const pictureFile = (name: string) => join(root, name, 'still.png');
  const recordOf = async (name: string) =>
    (isItemName(name) ? ((await readJsonOr(recordFile(name), {}).catch(() => ({}))) ?? {}) : {}) as StillRecord;
  const remove = (name: string) => rm(join(root, name), { recursive: true, force: true });

  async function make(name: string): Promise<string | undefined> {
    const [before, { key: kept, failure }] = await Promise.all([contentKey(name), recordOf(name)]);
    if (kept !== undefined && kept === before) return kept;
    if (failure && failure.key === before && Date.now() - failure.at < failureHoldsMs) return undefined;
    try {
      const picture = await capture(name);
      const key = await contentKey(name);
      if (key === undefined) throw new Error('its installed copy has no lock file to key the still to');
      await writeWhole(pictureFile(name), picture);
      await writeJson(recordFile(name), { key } satisfies StillRecord);
      return key;
    } catch (thrown) {
      const { name: kind, message: reason } = thrown as Error;
      log(`[catalog still] ${name}: ${reason}`);
      // Neither the end of the app nor a lost connection says anything about the item.
      if (kind === 'AbortError' || kind === 'RequestFailure') return undefined;
      const key = await contentKey(name).catch(() => undefined);
      await writeJson(recordFile(name), { failure: { key, at: Date.now(), reason } } satisfies StillRecord).catch(
        () => {},
      );
      return undefined;
    }
  }

  return {
    keyOf: async (name: string) => (await recordOf(name)).key,
    fileOf: async (name: string, key: string) => ((await recordOf(name)).key === key ? pictureFile(name) : undefined),

    /** The key of the item's still, which is made first where it has to be. One capture at a time. */
    async still(name: string): Promise<string | undefined> {
      if (!isItemName(name)) return undefined;
      const { key } = await recordOf(name);
      return key !== undefined && key === (await contentKey(name)) ? key : withFileLock(root, () => make(name));
    },

    /** Removes the stills of items that have changed, and then those of items that the catalogue has no more. */
    async sweep(listed: () => Promise<string[]>): Promise<void> {
      const names = await unlessMissing(readdir(root), []);
      try {
        for (const name of names) {
          const [{ key: kept }, now] = [await recordOf(name), isItemName(name) ? await contentKey(name) : undefined];
          if (kept !== undefined && now !== undefined && kept !== now) await remove(name);
        }
      } catch (failure) {
        return log(`[catalog still] sweep stopped: ${(failure as Error).message}`);
      }
      try {
        const known = names.length ? await listed() : [];
        for (const name of names) if (!known.includes(name)) await remove(name);
      } catch (failure) {
        log(`[catalog still] no sweep of unlisted items: ${(failure as Error).message}`);
      }
    },
  };
}
