import type { LibraryFile } from '@vantora/studio-contracts/media/importRecords.ts';
import { isMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { appendJsonLines, readJsonLines } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { replaceWhole, writeWhole } from '@vantora/system/files/writeWhole.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { constants, copyFile, realpath, rm, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute, join, relative, sep } from 'node:path';

/** A line of the library's list. As many lines name a file as it was used; the last one tells about it. */
export interface LibraryRecord {
  sha: string;
  cached_path: string;
  name?: string;
  duration?: number;
  description?: string;
}

const shaPattern = /^[\da-f]{64}$/;
/** Footage stays in its projects: nobody expects a deleted one to go on taking its space. */
const largestFile = 64 * 1024 * 1024;
const mostBytes = 2 * 1024 ** 3;

/** The files used most come first, and of these the latest. */
function rankLibrary(
  records: readonly LibraryRecord[],
  isThere: (path: string) => boolean,
): Omit<LibraryFile, 'sizeBytes'>[] {
  const groups = new Map<string, { record: LibraryRecord; usedCount: number; last: number }>();
  for (const [last, record] of records.entries())
    groups.set(record.sha, { record, usedCount: (groups.get(record.sha)?.usedCount ?? 0) + 1, last });
  return [...groups.values()]
    .filter(({ record }) => isMedia(record.cached_path) && isThere(record.cached_path))
    .toSorted((one, other) => other.usedCount - one.usedCount || other.last - one.last)
    .map(({ record: { sha, cached_path, name, duration, description }, usedCount }) => {
      const words = typeof description === 'string' ? description.trim().replaceAll(/\s+/g, ' ') : '';
      return {
        sha,
        name: name || basename(cached_path),
        kind: kindOf(cached_path),
        durationSeconds: typeof duration === 'number' ? duration : null,
        usedCount,
        ...(words && { description: words }),
      };
    });
}

/** Small media of all projects, kept by their content for the next one. */
export function createMediaLibrary(folder: string) {
  const list = join(folder, 'manifest.jsonl');

  async function readRecords(): Promise<LibraryRecord[]> {
    const lines = (await readJsonLines(list)) as Partial<LibraryRecord>[];
    return lines.flatMap((line) => {
      const { sha, cached_path: path } = line ?? {};
      if (typeof sha !== 'string' || !shaPattern.test(sha) || typeof path !== 'string') return [];
      return [{ ...line, sha, cached_path: isAbsolute(path) ? path : join(folder, path) }];
    });
  }

  /** Agents write the list too: a path that leads out of the library counts as missing. */
  async function sizesOf(records: readonly LibraryRecord[]): Promise<Map<string, number>> {
    const sizes = new Map<string, number>();
    const root = await unlessMissing(realpath(folder));
    if (root === undefined) return sizes;
    for (const path of new Set(records.map(({ cached_path }) => cached_path))) {
      try {
        const file = await unlessMissing(realpath(path));
        if (file !== undefined && isWithin(root, file)) sizes.set(path, (await stat(file)).size);
      } catch (failure) {
        noteError(failure, 'libraryFile');
      }
    }
    return sizes;
  }

  async function read(): Promise<{ rows: LibraryRecord[]; ranked: LibraryFile[] }> {
    const rows = await readRecords();
    const sizes = await sizesOf(rows);
    const paths = new Map(rows.map(({ sha, cached_path }) => [sha, cached_path]));
    const ranked = rankLibrary(rows, (path) => sizes.has(path));
    return { rows, ranked: ranked.map((item) => ({ ...item, sizeBytes: sizes.get(paths.get(item.sha)!) ?? 0 })) };
  }

  return {
    read,

    /** `cachedPath` leads from the library's folder. */
    async pathOf(sha: string): Promise<{ path: string; cachedPath: string; name: string } | undefined> {
      const record = (await readRecords()).findLast((row) => row.sha === sha);
      if (!record || !(await sizesOf([record])).size) return undefined;
      const { cached_path: path, name } = record;
      return { path, cachedPath: relative(folder, path).split(sep).join('/'), name: basename(name || path) };
    },

    takes: (size: number) => size <= largestFile,
    /** Notes that a file was used, and keeps its content. */
    async keep(file: string, record: Omit<LibraryRecord, 'cached_path'>): Promise<void> {
      const name = `${record.sha}${extname(file).toLowerCase()}`;
      const kept = join(folder, name);
      // Whole or not at all: half a file would stand for this content from then on.
      if (!(await unlessMissing(stat(kept))))
        await replaceWhole(kept, (temporary) => copyFile(file, temporary, constants.COPYFILE_FICLONE));
      await appendJsonLines(list, [{ ...record, cached_path: name }]);
      await makeRoom();
    },
  };

  async function makeRoom() {
    const { rows, ranked } = await read();
    let room = mostBytes;
    const kept = new Set(ranked.filter(({ sizeBytes }) => (room -= sizeBytes) >= 0).map(({ sha }) => sha));
    if (room >= 0) return;
    for (const { sha, cached_path } of rows)
      if (!kept.has(sha) && isWithin(folder, cached_path)) await rm(cached_path, { force: true });
    const lines = rows.filter(({ sha }) => kept.has(sha)).map((row) => `${JSON.stringify(row)}\n`);
    await writeWhole(list, lines.join(''));
  }
}

export type MediaLibrary = ReturnType<typeof createMediaLibrary>;
