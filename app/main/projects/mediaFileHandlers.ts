/*
 * Shows, opens and removes a project's files through the system's desktop. The three calls share
 * one lookup, which checks the project, resolves the path inside it and insists on a plain file;
 * each then adds its own conditions. Opening goes on to the system directly, while removing runs
 * as a change in the studio's writes.
 */
import { refuseProgram } from '@vantora/exports/openRenders.ts';
import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { hiddenFromMedia, isMedia, isRender } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { lstat } from 'node:fs/promises';
import type { Host } from '../host.ts';
import type { StudioService } from '../studio/studioService.ts';
import type { ProjectService } from './projectService.ts';

type MediaFileHandlers = Pick<Handlers<typeof mediaBridge>, 'media:reveal' | 'media:open' | 'media:remove'>;

export interface MediaFileParts extends Pick<Host, 'shell'> {
  projects: Pick<ProjectService, 'open'>;
  writes: Pick<StudioService['writes'], 'change'>;
}

/** A project's files in the system's own programs. */
export function buildMediaFileHandlers({ projects, writes, shell }: MediaFileParts): MediaFileHandlers {
  /** A plain file: what a link names may lie anywhere. */
  async function find(project: Folder, path: ProjectPath) {
    const folder = await projects.open.check(project);
    const file = await insideProject(folder, path);
    // lstat looks at a link itself, so a link fails the test below just as a folder does. If lstat
    // fails for whatever reason, the person gets the same refusal.
    const facts = await lstat(file).catch(() => undefined);
    if (!facts?.isFile()) throw new Refusal('This file is no longer in the project.');
    return { folder, file };
  }

  return {
    'media:reveal': async (_event, project, path) => shell.desktop.reveal((await find(project, path)).file),
    async 'media:open'(_event, project, path) {
      // Any other file could be a program, or open one.
      if (!isRender(path)) throw new Refusal('Only finished renders can be opened.');
      const { file } = await find(project, path);
      // The name has passed by now, but a program can carry the name of a film. A throw here keeps
      // the file from the system.
      await refuseProgram(file);
      await shell.desktop.openPath(file);
    },
    async 'media:remove'(_event, project, path) {
      const { folder, file } = await find(project, path);
      if (!isMedia(path) || hiddenFromMedia(path))
        throw new Refusal('Only a file the media list shows can be removed here.');
      // Wrapped in a function so that the file goes to the trash only when writes.change calls for
      // it, under the label and for the path given there.
      const remove = async () => ({ result: await shell.desktop.trash(file) });
      await writes.change(folder, { label: 'Removed media' }, [path], remove);
      return true;
    },
  };
}
