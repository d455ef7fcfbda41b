import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { normalize, pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

import { readFolderManifest } from '../manifest.ts';
import { isRecord, isVantoraProject, namesIn } from '../projectFolder.ts';

/** What the list keeps of a project; the rest is read from its folder. */
export type RecentRecord = Pick<RecentProject, 'path' | 'name' | 'openedAt'> &
  Partial<Omit<RecentProject, 'id' | 'realPath'>>;

export interface RecentsPlaces {
  /** The list's file; it changes with the account. */
  file: () => string;
  /** Where a lost list finds its projects again. */
  projectsRoot: () => string;
}

/** Somebody else's work: its pages get no more rights than a stranger's. */
export const isStranger = ({ importedFrom, received, sharedCopy }: RecentRecord): boolean =>
  Boolean(received || sharedCopy || importedFrom);

/** The person's projects, the one opened last first. Each folder stands in it once. */
export function createRecents({ file, projectsRoot }: RecentsPlaces) {
  async function read(): Promise<RecentRecord[]> {
    const path = file();
    const none: RecentRecord[] = [];
    const list = await readKept(path, none, (damaged) => restore(projectsRoot(), damaged));
    if (list !== none) return list.filter(isRecentRecord);
    return withFileLock(path, async () => {
      const made = await readKept(path, none);
      if (made !== none) return made.filter(isRecentRecord); // another call was faster
      const found = await restore(projectsRoot());
      // On a full disk the list is made again the next time.
      await writeKept(path, found).catch((failure: unknown) => noteError(failure, 'recentsWrite'));
      return found;
    });
  }

  /** Reads, changes and writes in one turn, so that nobody's change is lost. The same array means: nothing changed. */
  async function change(edit: (list: RecentRecord[]) => RecentRecord[] | Promise<RecentRecord[]>): Promise<void> {
    await withFileLock(file(), async () => {
      const before = await read();
      const after = await edit(before);
      if (after !== before) await writeKept(file(), after);
    });
  }

  return {
    read,
    change,

    async find(path: string): Promise<RecentRecord | undefined> {
      const key = pathKey(path);
      return (await read()).find((record) => pathKey(record.path) === key);
    },

    /** Puts a project first; what is already known of it stays. */
    async touch(record: RecentRecord): Promise<void> {
      const key = pathKey(record.path);
      await change((list) => {
        const known = list.find((each) => pathKey(each.path) === key);
        const others = list.filter((each) => each !== known);
        return [{ ...known, ...record, path: normalize(record.path) }, ...others];
      });
    },

    /** Changes one project's record in place; without one nothing happens. Answers whether there was one. */
    async changeRecord(path: string, edit: (record: RecentRecord) => RecentRecord): Promise<boolean> {
      const key = pathKey(path);
      let found = false;
      await change((list) => {
        const at = list.findIndex((record) => pathKey(record.path) === key);
        found = at >= 0;
        return found ? list.with(at, edit(list[at]!)) : list;
      });
      return found;
    },

    async remove(path: string): Promise<void> {
      const key = pathKey(path);
      await change((list) => list.filter((record) => pathKey(record.path) !== key));
    },

    /** Folds all records that turn out to be one project into one; answers whether there was any. */
    async merge(
      matches: (record: RecentRecord) => boolean,
      path: string,
      extra: Partial<RecentRecord> = {},
    ): Promise<boolean> {
      let known = false;
      await change((list) => {
        const merged = mergeRecords(list, matches, normalize(path), extra);
        known = merged.known;
        return merged.list;
      });
      return known;
    },
  };
}

export type Recents = ReturnType<typeof createRecents>;

export function mergeRecords(
  list: RecentRecord[],
  matches: (record: RecentRecord) => boolean,
  path: string,
  extra: Partial<RecentRecord>,
): { known: boolean; list: RecentRecord[] } {
  const key = pathKey(path);
  const exact = list.find((record) => pathKey(record.path) === key);
  const others = list.filter((record) => record !== exact && matches(record));
  const folded: Partial<RecentRecord> = Object.assign({}, ...others.toReversed());
  if (exact || !others.every((record) => record.archived)) delete folded.archived;
  const pinned = [exact, ...others].some((record) => record?.pinned);
  const base = { name: basename(path), openedAt: new Date().toISOString() };
  const record = { ...base, ...folded, ...exact, ...(pinned && { pinned }), ...extra, path };
  const rest = list.filter((each) => each !== exact && !others.includes(each));
  return { known: exact !== undefined || others.length > 0, list: [record, ...rest] };
}

function isRecentRecord(value: unknown): value is RecentRecord {
  return isRecord(value) && ['path', 'name', 'openedAt'].every((field) => typeof value[field] === 'string');
}

/** For a list that is damaged or not there yet. The folders that a damaged one still names come back too. */
async function restore(projectsRoot: string, damaged = ''): Promise<RecentRecord[]> {
  const named = [...damaged.matchAll(/"path"\s*:\s*("(?:[^"\\]|\\.)*")/g)].flatMap(([, path]) => pathIn(path!));
  const below = (await unlessMissing(readdir(projectsRoot), [])).filter((name) => !name.startsWith('.'));
  const folders = new Set([...named, ...below.map((name) => join(projectsRoot, name))].map(normalize));
  const records = await Promise.all([...folders].map(recordOf));
  return records.flat().sort((a, b) => (a.openedAt < b.openedAt ? 1 : -1));
}

function pathIn(quoted: string): string[] {
  try {
    return [JSON.parse(quoted) as string];
  } catch {
    return [];
  }
}

async function recordOf(folder: string): Promise<RecentRecord[]> {
  try {
    if (!isVantoraProject(await namesIn(folder))) return [];
    const changed = (await stat(join(folder, FILM_PAGE))).mtime.toISOString();
    const name = await readFolderManifest(folder).then(
      (manifest) => manifest.name,
      () => basename(folder),
    );
    return [{ path: folder, name, openedAt: changed }];
  } catch {
    return [];
  }
}
