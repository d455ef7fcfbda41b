/*
 * Keeps saved inspirations and their folder names in one JSON file, read afresh for each call,
 * with no copy held in memory. What alters the list goes through `change`: under the lock of the
 * file it reads, lets a callback alter the `Kept` object in place, writes if its JSON has become
 * different, then tells `changed`. A callback that throws leaves the file as it was, because the
 * write comes after it. Rows that the schema refuses are carried through each write as they were
 * read.
 */
import type {
  DeletedFolder,
  FiledInspiration,
  Inspiration,
  SavedInspirations,
} from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { join } from 'node:path';
import {
  folderName,
  folderNames,
  inspirationKey,
  inspirationRecord,
  publicInspiration,
  type InspirationRecord,
} from './inspirationRecord.ts';

interface Kept {
  /** The latest first. */
  inspirations: InspirationRecord[];
  /**
   * In the order they are shown. A folder with nothing in it is listed too, and `read` adds any
   * that a record names.
   */
  folders: string[];
  /** What a later version has saved, and this one cannot read. */
  others: unknown[];
}

const gone = 'That inspiration is no longer saved.';

/**
 * The same cleaning as for names read from the disk, so that both compare equal; a name of blanks
 * alone is refused.
 */
function named(name: string): string {
  const words = folderName(name);
  if (!words) throw new Refusal("A name can't be empty.");
  return words;
}

/**
 * A name that is there already keeps its place; a new one goes last.
 */
const withFolder = (folders: readonly string[], name: string) => [...new Set([...folders, name])];

/** What the person keeps to make films from, and the folders that it lies in. Each change is written whole. */
export function createInspirationList(folder: Folder, changed: (list: SavedInspirations) => void) {
  const file = join(folder, 'list.json');

  async function read(): Promise<Kept> {
    const kept = await readKept(file, {});
    const rows = Array.isArray(kept.inspirations) ? kept.inspirations : [];
    const inspirations: InspirationRecord[] = [];
    const others: unknown[] = [];
    for (const row of rows) {
      const { data } = inspirationRecord.safeParse(row);
      if (data) inspirations.push(data);
      else others.push(row);
    }
    // Folders that don't parse count as none, and those of the records are added behind: `['A']`
    // with a record in `['B', 'A']` gives `['A', 'B']`.
    const order = folderNames.safeParse(kept.folders).data ?? [];
    return { inspirations, others, folders: [...new Set([...order, ...inspirations.flatMap((one) => one.folders)])] };
  }
  const shown = ({ folders, inspirations }: Kept): SavedInspirations => ({
    folders,
    inspirations: inspirations.map(publicInspiration),
  });

  /** One change after another, each on what the one before has left. */
  async function change<Answer>(work: (kept: Kept) => Answer): Promise<Answer> {
    return withFileLock(file, async () => {
      const kept = await read();
      // Taken as text before `work` runs, since `work` alters this same object. It must do so
      // before it returns: a promise from it is not awaited before the comparison.
      const before = JSON.stringify(kept);
      const answer = work(kept);
      if (JSON.stringify(kept) !== before) {
        // The unreadable rows go behind the readable ones, so their place among them is not kept.
        await writeKept(file, { inspirations: [...kept.inspirations, ...kept.others], folders: kept.folders });
        // Still under the lock and after the write, so lists are told in the order of the changes.
        changed(shown(kept));
      }
      return answer;
    });
  }
  const recordOf = ({ inspirations }: Kept, id: string) => {
    const found = inspirations.find((one) => one.id === id);
    if (!found) throw new Refusal(gone);
    return found;
  };
  // Without a key a record is like no other, not even like another without one.
  const sameAs = ({ inspirations }: Kept, record: Parameters<typeof inspirationKey>[0]) => {
    const key = inspirationKey(record);
    return key === undefined ? undefined : inspirations.find((one) => inspirationKey(one) === key);
  };

  return {
    list: async () => shown(await read()),
    /** Also of those that only a later version can read: their files stay. */
    ids: async (): Promise<Set<unknown>> => {
      const { inspirations, others } = await read();
      // An unreadable row may be null or have no id, so the set can hold undefined.
      return new Set([...inspirations, ...others].map((one) => (one as Partial<InspirationRecord> | null)?.id));
    },
    find: async (id: string) => (await read()).inspirations.find((one) => one.id === id),
    findSame: async (record: Parameters<typeof inspirationKey>[0]) => sameAs(await read(), record),

    /** Answers the one that was there before, if any. */
    add: (record: InspirationRecord): Promise<InspirationRecord | undefined> =>
      change((kept) => {
        // Looked up under the same lock as the insertion, so two equal saves at once can't both
        // get in.
        const before = sameAs(kept, record);
        if (!before) {
          kept.inspirations.unshift(record);
          kept.folders = [...new Set([...kept.folders, ...record.folders])];
        }
        return before;
      }),
    /** Back to where it was in time. */
    putBack: (record: InspirationRecord): Promise<Inspiration> =>
      change((kept) => {
        const there = kept.inspirations.find(({ id }) => id === record.id);
        // Nothing is altered here, so nothing is written or told.
        if (there) return publicInspiration(there);
        // Before the first older one: 20 put back among 30 and 10 goes to index 1. With none older
        // it goes last.
        const older = kept.inspirations.findIndex(({ savedAt }) => savedAt < record.savedAt);
        kept.inspirations.splice(older < 0 ? kept.inspirations.length : older, 0, record);
        kept.folders = [...new Set([...kept.folders, ...record.folders])];
        return publicInspiration(record);
      }),
    remove: (id: string): Promise<InspirationRecord> =>
      change((kept) => {
        const record = recordOf(kept, id);
        kept.inspirations.splice(kept.inspirations.indexOf(record), 1);
        return record;
      }),

    retitle: (id: string, title: string): Promise<void> =>
      change((kept) => {
        const words = named(title);
        recordOf(kept, id).title = words;
      }),
    setFolders: (id: string, folders: readonly string[]): Promise<void> =>
      change((kept) => {
        // Replaces all its folders. Those it leaves stay in the list, even when empty.
        recordOf(kept, id).folders = folderNames.parse(folders);
        kept.folders = [...new Set([...kept.folders, ...recordOf(kept, id).folders])];
      }),
    /** Out of `from`, into `to`. */
    move: (id: string, to: string, from?: string): Promise<FiledInspiration> =>
      change((kept) => {
        const record = recordOf(kept, id);
        const was = record.folders;
        // `filter` makes a new array, so `was` still holds the old folders. From `Boats` to
        // `Ferries`, `['Boats', 'Maps']` becomes `['Maps', 'Ferries']`; without `from` it leaves
        // none.
        record.folders = withFolder(
          was.filter((one) => one !== from),
          named(to),
        );
        kept.folders = withFolder(kept.folders, named(to));
        return { id, title: record.title, was };
      }),

    createFolder: (name: string): Promise<void> =>
      change((kept) => {
        kept.folders = withFolder(kept.folders, named(name));
      }),
    /** Onto the name of another folder: the two become one. */
    renameFolder: (name: string, to: string): Promise<void> =>
      change((kept) => {
        const next = named(to);
        // The joined folder takes the earlier of the two places: with `Maps` renamed to `Ferries`,
        // `['Boats', 'Maps', 'Ferries']` becomes `['Boats', 'Ferries']`.
        const renamed = (folders: readonly string[]) => [...new Set(folders.map((one) => (one === name ? next : one)))];
        kept.folders = renamed(kept.folders);
        for (const record of kept.inspirations) record.folders = renamed(record.folders);
      }),
    deleteFolder: (name: string): Promise<DeletedFolder> =>
      change((kept) => {
        const place = kept.folders.indexOf(name);
        // Collected before the name is taken out of the records, as `restoreFolder` needs their
        // ids.
        const inside = kept.inspirations.filter(({ folders }) => folders.includes(name));
        kept.folders = kept.folders.filter((one) => one !== name);
        for (const record of inside) record.folders = record.folders.filter((one) => one !== name);
        // An unknown folder has index -1, which `splice` would later count from the end; 0 puts it
        // first.
        return { name, place: Math.max(0, place), inspirationIds: inside.map(({ id }) => id) };
      }),
    restoreFolder: ({ inspirationIds, name, place }: DeletedFolder): Promise<void> =>
      change((kept) => {
        const back = named(name);
        // A folder made anew under this name stays where it is. A place beyond the end puts it
        // last, and ids no longer in the list are passed over.
        if (!kept.folders.includes(back)) kept.folders.splice(place, 0, back);
        for (const record of kept.inspirations)
          if (inspirationIds.includes(record.id)) record.folders = withFolder(record.folders, back);
      }),
  };
}

export type InspirationList = ReturnType<typeof createInspirationList>;
