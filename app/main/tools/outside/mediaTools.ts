/*
 * Offers two tools to programs outside the app: one lists a project's media, the other copies
 * files into it. An import first settles each path in `ask`, which lets files of the person's
 * projects through and puts a question for the rest. Then it checks that the paths still lead to
 * the same place, and only after that reads and imports them.
 */
import { readHandover } from '@vantora/media/readHandover.ts';
import { type ToolFamily, tool } from '@vantora/tools/tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isProtected } from '@vantora/studio-server/files/projectFiles.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { lstat, realpath } from 'node:fs/promises';
import { basename, isAbsolute, relative, sep } from 'node:path';
import { z } from 'zod';
import type { ListProjectMedia } from '@vantora/media/mediaList.ts';
import type { MediaService } from '../../media/mediaService.ts';
import type { Host } from '../../host.ts';

interface MediaToolParts {
  media: Pick<MediaService, 'importInto'>;
  list: ListProjectMedia;
  shell: Pick<Host['shell'], 'dialogs' | 'can'>;
  projects: () => Promise<{ path: Folder }[]>;
}

/**
 * The refusal names the file without its folder.
 */
const notAllowed = (path: string) =>
  new Refusal(`${JSON.stringify(basename(path))} was not imported: the person has not allowed it.`);

/** Material of films: what there is, and what the person lets in. */
export function buildMediaTools({ media, list, projects, shell }: MediaToolParts): ToolFamily {
  /** A program may name any file of this computer; only the person's own yes brings one from outside their projects. */
  async function ask(path: string, project: Folder, caller: string): Promise<string> {
    const facts = isAbsolute(path) ? await lstat(path).catch(() => undefined) : undefined;
    // Relative paths, missing files and symbolic links get the same refusal as a no from the
    // person, and no question is shown.
    if (!facts || facts.isSymbolicLink()) throw notAllowed(path);
    // Links in the folders above the file are resolved here, so the person reads, and the import
    // uses, the real place.
    const real = await realpath(path);
    if (await isProjectFile(real)) return real;
    // Where no dialog can be shown, nobody can say yes, so the path is refused.
    if (!shell.can('dialogs')) throw notAllowed(path);
    const { button } = await inDialog(() =>
      shell.dialogs.message({
        kind: 'question',
        message: `Let ${caller} copy ${facts.isDirectory() ? 'this folder' : 'this file'} into “${basename(project)}”?`,
        detail: real,
        buttons: ['Cancel', 'Copy'],
        cancel: 0,
      }),
    );
    if (button !== 1) throw notAllowed(path);
    return real;
  }

  async function isProjectFile(real: string): Promise<boolean> {
    // Project folders are resolved too, since `real` has no links left and would not match a
    // folder reached through one. A folder that cannot be resolved is compared as it was listed.
    const folders = await Promise.all((await projects()).map(({ path }) => realpath(path).catch(() => path)));
    // The added separator keeps /films/ab/x.mp4 from passing as part of /films/a. A protected file
    // does not count as the project's own, so it needs the person's yes even there.
    return folders.some(
      (folder) => real.startsWith(folder + sep) && !isProtected(relative(folder, real).split(sep).join('/')),
    );
  }

  return {
    tools: [
      tool({
        name: 'media.list',
        teaches:
          'List an open project\'s media; usedCount counts only what the video plays. `missing` true: the video uses the file but it is gone. `agent` is "made" or "found" where an agent made or found it. Prefer what is there to new material.',
        input: {},
        use: async (_input, { project }) => list(project),
      }),
      tool({
        name: 'media.import',
        teaches:
          "Copy files the person chose or dropped into a project's assets folder. For files from outside their projects they are asked first.",
        looksOnly: false,
        input: { filePaths: z.array(z.string().min(1).max(4000)).min(1).max(50).describe('Absolute paths') },
        // A program that gives no name appears as 'another app', both in the question and in the
        // record of who imported.
        async use({ filePaths }, { project, signal, caller = 'another app' }) {
          const paths: string[] = [];
          // One path after another, so that questions do not pile up. The first refusal throws and
          // ends the whole import before anything is copied.
          for (const path of filePaths) paths.push(await ask(path, project, caller));
          // Each must still be what the person has read, also after the last question.
          for (const path of paths) if ((await realpath(path).catch(() => '')) !== path) throw notAllowed(path);
          const { files } = await readHandover(paths);
          return media.importInto({ project, files, signal, who: { kind: 'outside', name: caller } });
        },
      }),
    ],
  };
}
