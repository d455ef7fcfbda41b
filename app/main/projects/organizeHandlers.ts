import { measureFolder, networkMounts, placeFor } from '@vantora/agent-runtime/home/projectFacts.ts';
import { relinkProject } from '@vantora/agent-runtime/home/relink.ts';
import type { projectsBridge } from '@vantora/studio-contracts/bridge/areas/projects.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { inDialog } from '@vantora/system/reports/inDialog.ts';
import { homedir } from 'node:os';
import type { Host } from '../start/host.ts';
import { handOver, readHandedPaths, wasHanded } from './handedPaths.ts';
import type { ProjectService } from './projectService.ts';
import { trashProjects } from './trashProjects.ts';

type OrganizeHandlers = Pick<
  Handlers<typeof projectsBridge>,
  | 'projects:organize'
  | 'projects:snooze'
  | 'projects:rename'
  | 'projects:relink'
  | 'projects:trash'
  | 'projects:facts'
  | 'projects:sizes'
  | 'projects:folder'
  | 'projects:chooseSaveFolder'
  | 'projects:setSaveFolder'
>;

const switches = ['pinned', 'archived', 'previewPaused'] as const;

/** Keeping the list in order: names, places, what stands on top and what goes. */
export function buildOrganizeHandlers(
  projects: ProjectService,
  { emit, shell, mainWindow }: Pick<Host, 'emit' | 'shell' | 'mainWindow'>,
): OrganizeHandlers {
  const { folder, moves, open, recents, snoozes } = projects;
  const sizeOf = async (path: string) => {
    const { bytes, capped } = await measureFolder(await open.check(path));
    return { bytes, ...(capped && { capped }) };
  };

  return {
    'projects:organize': async (_event, path, field, value) => {
      if (!switches.includes(field) || typeof value !== 'boolean') throw new Refusal('Projects cannot be sorted so.');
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
      let found = path;
      await moves.whileFree(path, async (lies) => lies((found = await relinkProject(path, target!, recents))));
      await projects.moved(path, found);
      return found;
    },
    'projects:trash': async (_event, paths) => {
      const answer = await trashProjects(paths, { projects, shell, window: mainWindow.current });
      for (const path of answer.trashed) {
        emit('projects:freed', { path });
        emit('projects:changed', { path });
      }
      return answer;
    },

    'projects:facts': async (_event, path) => {
      const project = await projects.describe(path);
      const { bytes, files, capped } = await measureFolder(project.realPath);
      const place = placeFor(path, {
        platform: process.platform,
        home: homedir(),
        ...(process.env.SystemDrive && { systemDrive: process.env.SystemDrive }),
        networkMounts: await networkMounts(),
      });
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
    'projects:sizes': async (_event, paths) =>
      Object.fromEntries(await Promise.all(paths.map(async (path) => [path, await sizeOf(path)] as const))),

    'projects:folder': async () => {
      const { state, freeBytes } = await folder.state();
      const inside = (await recents.read()).filter(({ path }) => path.startsWith(folder.path));
      return {
        path: folder.path,
        state,
        count: inside.length,
        ...(freeBytes !== null && { freeBytes }),
        ...(folder.fixed && { overridden: true }),
      };
    },
    'projects:chooseSaveFolder': async () => {
      const chosen = await inDialog(() => shell.dialogs.open({ folder: true, at: folder.path }));
      handOver(chosen);
      return chosen[0] ?? null;
    },
    'projects:setSaveFolder': async (_event, chosen) => {
      if (!wasHanded(chosen)) throw new Refusal('Choose a folder on this computer.');
      await folder.choose(chosen);
    },
  };
}
