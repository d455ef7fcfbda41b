import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { access, constants, mkdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { diskOf } from './room.ts';

const prefix = '.vantora-export-';
/** Not watched, copied or sent along with the project. */
const besideFilm = '.vantora/exports';
const removeWithinMs = 30_000;
/** Some drives never come back. */
const mostLeft = 50;

/**
 * Hidden folders in which films are written, on the disk where they are to lie: saving is then only a second name. `file`
 * names those under way, so that a crash leaves no gigabytes behind that nobody sees.
 */
export function createWorkFolders(file: string) {
  const open = new Set<Folder>();
  /** Not removed yet, since their drive was away. */
  const left = new Set<Folder>();
  const keep = () => writeJson(file, [...[...left].slice(-mostLeft), ...open]).catch(() => {});

  async function remove(folder: Folder) {
    const work = async () => {
      await access(dirname(folder));
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    };
    await answerFrom('export folder', work, removeWithinMs).then(
      () => left.delete(folder),
      () => left.add(folder),
    );
  }

  return {
    async make(jobId: string, { project, exportFolder }: { project: Folder; exportFolder: Folder }): Promise<Folder> {
      const beside = await mkdirInside(project, besideFilm);
      const isNear = (await diskOf(exportFolder)) === (await diskOf(beside));
      const isOpen = await access(exportFolder, constants.W_OK).then(
        () => true,
        () => false,
      );
      const folder = join(isNear || !isOpen ? beside : exportFolder, prefix + jobId);
      open.add(folder);
      await keep();
      await mkdir(folder, { recursive: true });
      return folder;
    },
    async remove(folder: Folder): Promise<void> {
      await remove(folder);
      open.delete(folder);
      await keep();
    },
    /** What an earlier launch was writing when it ended. */
    async sweep(): Promise<void> {
      const named: unknown = await readJsonOr(file, []).catch(() => []);
      const folders = Array.isArray(named) ? named.filter((path) => typeof path === 'string') : [];
      for (const path of folders) if (basename(path).startsWith(prefix) && !open.has(path)) left.add(path);
      for (const path of [...left]) await remove(path);
      await keep();
    },
  };
}

export type WorkFolders = ReturnType<typeof createWorkFolders>;
