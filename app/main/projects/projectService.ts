import { readFolderFacts } from '@vantora/agent-runtime/home/folderFacts.ts';
import { createFolderReads } from '@vantora/agent-runtime/home/folderReads.ts';
import { createHomeList } from '@vantora/agent-runtime/home/listRecents.ts';
import { createRecents } from '@vantora/agent-runtime/home/recents.ts';
import { createProjectMaker } from '@vantora/agent-runtime/projects/createProject.ts';
import { openProject } from '@vantora/agent-runtime/projects/openProject.ts';
import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import type { OpenedProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import type { Host } from '../start/host.ts';
import { createOpenProjects } from './openProjects.ts';
import { createProjectsFolder } from './projectsFolder.ts';
import { createStills } from './stills.ts';

/** What the projects need of other concerns. Each is bound by its owner while installing. */
export interface ProjectNeighbours {
  /** An agent, an export or a copy works in the folder: it must not move. */
  isBusy: (project: Folder) => boolean;
  /** Before a composition is shown: edit ids, stray attributes. */
  repair: (project: Folder) => Promise<void>;
  /** What a duplicate takes along beside the film: history, comments. */
  copyRecords: (source: Folder, copy: Folder) => Promise<void>;
}

type ServiceHost = Pick<Host, 'paths' | 'emit'>;

function createProjectService({ paths, emit }: ServiceHost, env: NodeJS.ProcessEnv) {
  const neighbours: ProjectNeighbours = {
    isBusy: () => false,
    repair: async () => {},
    copyRecords: async () => {},
  };
  const folder = createProjectsFolder(paths.data, env);
  const recents = createRecents({ file: () => join(paths.data, 'recents.json'), projectsRoot: () => folder.path });
  const stills = createStills(join(paths.data, 'stills'));
  const open = createOpenProjects(recents);
  const home = createHomeList({
    recents,
    reads: createFolderReads(),
    readFacts: readFolderFacts,
    idOf: projectIdOf,
    posterTime: stills.posterTime,
    onLate: (path) => emit('projects:changed', { path }),
  });
  const maker = createProjectMaker({
    recents,
    projectsRoot: () => folder.path,
    filmsFolder: join(paths.resources, 'films'),
    copyRecords: (source, copy) => neighbours.copyRecords(source, copy),
  });

  return {
    folder,
    recents,
    open,
    home,
    maker,
    stills,
    isBusy: (project: Folder) => neighbours.isBusy(project),
    bind: (parts: Partial<ProjectNeighbours>) => void Object.assign(neighbours, parts),

    /** The project as pages know it. */
    async describe(path: Folder): Promise<RecentProject> {
      const record = await recents.find(await open.check(path));
      return home.describe(record!);
    },

    async openForPage(path: Folder): Promise<OpenedProject> {
      const project = await open.check(path);
      const { movedUp } = await openProject(project, { recents, ...neighbours });
      open.register(project);
      const record = (await recents.find(project))!;
      const isForeign = record.received || record.sharedCopy || record.importedFrom;
      return {
        ...(await home.describe(record)),
        ...(isForeign && { sealed: true }),
        ...(movedUp && { movedUp }),
      };
    },
  };
}

export type ProjectService = ReturnType<typeof createProjectService>;

const services = new WeakMap<Host['paths'], ProjectService>();

/** One for each copy of the app, made when first asked for: concerns install in an order of their own. */
export function projectsOf(host: ServiceHost, env = process.env): ProjectService {
  const service = services.get(host.paths) ?? createProjectService(host, env);
  services.set(host.paths, service);
  return service;
}
