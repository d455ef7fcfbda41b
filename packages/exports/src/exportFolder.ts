import type { ExportFolder, ExportFolders } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { createKnownDrives } from '@vantora/system/files/knownDrives.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { readKeptNow, writeKept } from '@vantora/system/files/keptRecord.ts';
import { downloadsFolder } from '@vantora/system/paths/downloadsFolder.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { mkdir, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { freeBytesAt } from './room.ts';

const offeredAtMost = 5;

/** Where films are saved: the person's choice, at first the Downloads folder. `file` remembers it. */
export function createExportFolder(file: string, env: NodeJS.ProcessEnv) {
  let chosen = readChosen(file);
  const drives = createKnownDrives(join(dirname(file), 'export-drives.json'));
  let found: Promise<Folder> | undefined;
  const downloads = () => (found ??= downloadsFolder(env));
  const current = async () => chosen[0] ?? (await downloads());

  async function describe(path: Folder, project?: Folder): Promise<ExportFolder> {
    const isDownloads = pathKey(path) === pathKey(await downloads());
    const name = isDownloads ? 'Downloads' : basename(path) || path;
    try {
      return await answerFrom(
        'export folder',
        async () => {
          // The system's own folder, and one inside the project, are made when a film is saved.
          const isMade = isDownloads || (project && pathInside(project, path) !== undefined);
          const isThere = isMade || (await stat(path)).isDirectory();
          if (!isThere || (await drives.isAway(path, 'export folder'))) return { path, name, missing: true };
          return { path, name, freeBytes: await freeBytesAt(path) };
        },
        1500,
      );
    } catch {
      return { path, name, missing: true };
    }
  }

  async function choose(folder: Folder): Promise<ExportFolders> {
    chosen = [folder, ...chosen.filter((other) => pathKey(other) !== pathKey(folder))].slice(0, offeredAtMost);
    await writeKept(file, { folders: chosen });
    await drives.choose(folder);
    return list();
  }

  /** As they stand for films of `project`. */
  async function list(project?: Folder): Promise<ExportFolders> {
    const folders = [...new Set([await current(), ...chosen, await downloads()])];
    const [first, ...others] = await Promise.all(folders.map((path) => describe(path, project)));
    return { current: first!, offered: [first!, ...others.filter(({ missing }) => !missing)] };
  }

  return {
    list,
    choose,
    /** Takes only a folder that was offered: the pages name paths, and this one is written to. */
    async use(folder: unknown): Promise<ExportFolders> {
      const { offered } = await list();
      const known = offered.find(({ path }) => path === folder);
      if (!known) throw new Refusal('Choose the export folder anew.');
      return choose(known.path);
    },
    /** The folder, there and answering; otherwise a sentence for the person. One inside `project` is made anew. */
    async ready(project?: Folder): Promise<Folder> {
      const folder = await current();
      await answerFrom('export folder', async () => {
        if (folder === (await downloads())) await mkdir(folder, { recursive: true });
        const inner = project && pathInside(project, folder);
        if (inner) await mkdirInside(project, inner);
        const isFolder = await stat(folder).then(
          (facts) => facts.isDirectory(),
          () => false,
        );
        if (!isFolder || (await drives.isAway(folder, 'export folder')))
          throw new Refusal(
            `${folder} isn't there anymore. Plug its drive back in or choose another folder in Export.`,
          );
      });
      return folder;
    },
    downloadsFolder: downloads,
  };
}

/** As the project names it; nothing for a path outside it. */
export function pathInside(project: Folder, path: string): string | undefined {
  const inner = relative(project, path);
  return inner && inner.split(sep)[0] !== '..' && !isAbsolute(inner) ? inner.replaceAll(sep, '/') : undefined;
}

/** A lost choice only means that films go to Downloads again. */
function readChosen(file: string): Folder[] {
  const { folders } = readKeptNow(file, {});
  return Array.isArray(folders) ? folders.filter((path) => typeof path === 'string' && isAbsolute(path)) : [];
}
