import type { LessonDownload } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { insideProject, replaceUnder } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { downloadChecked } from '@vantora/system/packs/downloadChecked.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { rename, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

/** Nothing has come for so long: the line is dead. A slow one takes its time. */
const stallMs = 20_000;

/** Media of lessons, each fetched once for all projects. */
export function createLessonDownloads(cache: Folder, signal?: AbortSignal) {
  const underWay = new Map<string, Promise<string>>();

  async function download({ bytes, file, sha256, url }: LessonDownload, target: string): Promise<string> {
    await makeFolders(cache);
    const part = `${target}.${randomUUID()}.part`;
    try {
      const pin = { bytes, sha256 };
      await downloadChecked({ name: basename(file), pin, address: url, part, stallMs, signal });
      await rename(part, target);
      return target;
    } finally {
      await rm(part, { force: true });
    }
  }

  /** The file in the cache. All who want it at the same time share one download. */
  async function fetch(wanted: LessonDownload): Promise<string> {
    const target = join(cache, `${wanted.sha256.slice(0, 16)}-${basename(wanted.file)}`);
    if ((await unlessMissing(stat(target)))?.size === wanted.bytes) return target;
    const shared = underWay.get(target) ?? download(wanted, target).finally(() => underWay.delete(target));
    underWay.set(target, shared);
    return shared;
  }

  async function place(project: Folder, wanted: LessonDownload): Promise<ProjectPath[]> {
    const { file } = wanted;
    // The person may have put a file of their own in its place.
    if (await unlessMissing(stat(await insideProject(project, file)))) return [];
    try {
      const source = await fetch(wanted);
      await replaceUnder(project, file, (temporary) => cloneFile(source, temporary));
      return [];
    } catch (failure) {
      noteError(failure, 'lessonDownload');
      return [file];
    }
  }

  return {
    fetch,
    /** Answers what could not be had. */
    async placeAll(project: Folder, downloads: readonly LessonDownload[] = []): Promise<ProjectPath[]> {
      return (await Promise.all(downloads.map((one) => place(project, one)))).flat();
    },
  };
}

export type LessonDownloads = ReturnType<typeof createLessonDownloads>;
