/*
 * Answers the calls by which a person keeps the project list in order: marking, snoozing,
 * renaming, relinking, trashing and asking for a project's facts. Marks and snoozes change the
 * list's record and then tell pages. Relinking runs within the home turn and while the folder is
 * free, and only afterwards do the rest of the app's records follow through projects.moved.
 */
import { inHomeTurn } from '@vantora/projects/list/homeTurn.ts';
import { measureFolder, networkMounts, placeFor } from '@vantora/projects/list/projectFacts.ts';
import { relinkProject } from '@vantora/projects/list/relink.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import { homedir } from 'node:os';
import type { Host } from '../host.ts';
import type { ProjectService } from './projectService.ts';
import { createTrash } from './trashProjects.ts';

type OrganizeHandlers = Pick<
  Handlers<typeof projectsBridge>,
  'projects:organize' | 'projects:snooze' | 'projects:rename' | 'projects:relink' | 'projects:trash' | 'projects:facts'
>;

/**
 * The field comes from a page and becomes a key of the stored record, so this list bounds what a
 * page can change there.
 */
const switches = ['pinned', 'archived', 'previewPaused'] as const;

/** Keeping the list in order: names, places, what stands on top and what goes. */
export function buildOrganizeHandlers(
  projects: ProjectService,
  host: Pick<Host, 'emit' | 'shell' | 'mainWindow' | 'paths'>,
): OrganizeHandlers {
  const { emit } = host;
  const { moves, open, recents, snoozes } = projects;
  const trash = createTrash(projects, host);

  return {
    'projects:organize': async (_event, path, field, value) => {
      if (!switches.includes(field) || typeof value !== 'boolean') throw new Refusal('Projects cannot be sorted so.');
      // Off is stored as a missing key, not as false: { name, pinned: true } set to false becomes
      // { name }, and set to true it keeps pinned: true.
      await recents.changeRecord(path, ({ [field]: _before, ...record }) => ({
        ...record,
        ...(value && { [field]: true }),
      }));
      emit('projects:changed', { path });
    },
    'projects:snooze': async (_event, path, until) => {
      await snoozes.snooze(path, until);
      emit('projects:changed', { path });
    },
    'projects:rename': async (_event, path, name) => {
      const project = await open.check(path);
      await projects.renameWithUndo(project, name);
      return projects.describe(project);
    },
    'projects:relink': async (event, path, to) => {
      const [target] = readHandedPaths([to], event);
      // Filled from inside the callback below. Because whileFree is awaited, it holds the new
      // folder by the time projects.moved reads it.
      let found = path;
      const home = { ownFolders: projects.ownFolders(), recents };
      const relink = async (lies: (at: string) => void) => lies((found = await relinkProject(path, target!, home)));
      await inHomeTurn('follow', () => moves.whileFree(path, relink));
      await projects.moved(path, found);
      return found;
    },
    'projects:trash': async (_event, paths) => {
      const answer = await trash(paths);
      // Only projects that did reach the trash are told of; the full answer goes back to the page.
      for (const path of answer.trashed) {
        emit('projects:freed', { path });
        emit('projects:changed', { path });
      }
      return answer;
    },

    'projects:facts': async (_event, path) => {
      // Refuses a project that is not in the list before the folder is measured, which can take
      // long for a big one.
      const project = await projects.describe(path);
      const { bytes, files, capped } = await measureFolder(project.realPath);
      // systemDrive is passed only where the environment names one, as Windows does.
      const place = placeFor(path, {
        platform: process.platform,
        home: homedir(),
        ...(process.env.SystemDrive && { systemDrive: process.env.SystemDrive }),
        networkMounts: await networkMounts(),
      });
      // Missing dates and an uncapped measure leave their keys out of the answer instead of
      // setting them to undefined.
      const { editedAt, createdAt } = project;
      return {
        ...place,
        bytes,
        files,
        ...(capped && { capped }),
        ...(editedAt && { editedAt }),
        ...(createdAt && { createdAt }),
      };
    },
  };
}
