import { findMovedFolder } from '@vantora/agent-runtime/projects/findMovedFolder.ts';
import { sweepStaleStaging } from '@vantora/agent-runtime/projects/staging.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { basename, dirname } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../start/host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildHomeHandlers } from './homeHandlers.ts';
import { buildImportHandlers } from './importHandlers.ts';
import { buildOrganizeHandlers } from './organizeHandlers.ts';
import { buildMediaFileHandlers } from './mediaFileHandlers.ts';
import { projectsOf } from './projectService.ts';
import { buildWatchHandlers } from './watchHandlers.ts';

export function installProjects(host: Host): void {
  const { cleanup, emit, handlers, quit, server } = host;
  const projects = projectsOf(host);
  const { folder, moves, open, recents, renames, snoozes, watches } = projects;

  /** A project that the person moved by hand while it was open goes on where it lies now. */
  async function followFolder(from: Folder, identity: string): Promise<boolean> {
    const places = (await recents.read()).map(({ path }) => dirname(path));
    const to = identity && (await findMovedFolder(from, identity, [folder.path, ...places]));
    if (!to) return false;
    await moves.whileFree(from, async (lies) => {
      lies(to);
      await recents.changeRecord(from, ({ name, ...record }) => ({
        ...record,
        path: to,
        name: name === basename(from) ? basename(to) : name,
      }));
    });
    await projects.moved(from, to);
    return true;
  }

  async function onLeft(project: Folder) {
    const record = await recents.find(project);
    if (record?.folderFollows) renames.follow(project);
    else if (record) projects.posters.refresh(project);
  }

  handlers.add({
    ...buildHomeHandlers(projects, host),
    ...buildOrganizeHandlers(projects, host),
    ...buildImportHandlers(projects, host),
    ...buildMediaFileHandlers({ projects, histories: studioOf(host).histories, shell: host.shell }),
    ...buildWatchHandlers({ projects, watches, emit, ownWrites: projects.ownWrites, followFolder, onLeft }),
  });
  server.knowProjects(async (id) => (await open.byId(id))?.dir);
  moves.join((from) => watches.leave(from));

  const agents = agentsOf(host);
  agents.bind({
    checkProject: async (path) => {
      await open.check(path);
    },
  });
  projects.bind({ isBusy: (path) => agents.table.hasActive(path) });

  async function adopt(path: Folder) {
    if (!(await recents.find(path)))
      await recents.touch({ path, name: basename(path), openedAt: new Date().toISOString() });
  }
  const launch = [sweepStaleStaging(folder.path, adopt), renames.loadOwed(), snoozes.arm()];
  for (const step of launch) step.catch((failure: unknown) => noteError(failure, 'projectsLaunch'));
  cleanup.add(snoozes.stop);
  quit.step('work', 'project folders', async () => {
    await watches.close();
    await renames.finish();
  });
}
