import { readFolderFacts } from '@vantora/agent-runtime/home/folderFacts.ts';
import { createFolderReads } from '@vantora/agent-runtime/home/folderReads.ts';
import { createImports } from '@vantora/agent-runtime/home/importFolder.ts';
import { createHomeList } from '@vantora/agent-runtime/home/listRecents.ts';
import { createRecents } from '@vantora/agent-runtime/home/recents.ts';
import { createProjectMaker } from '@vantora/agent-runtime/projects/createProject.ts';
import { openProject } from '@vantora/agent-runtime/projects/openProject.ts';
import { projectIdOf } from '@vantora/agent-runtime/projects/projectId.ts';
import type { OpenedProject } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createFolderMoves } from '@vantora/agent-runtime/projects/folderMoves.ts';
import { admittingIn } from '@vantora/agent-runtime/projects/projectHolds.ts';
import { createRenames } from '@vantora/agent-runtime/home/renames.ts';
import { createSnoozes } from '@vantora/agent-runtime/home/snoozes.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import type { Host } from '../start/host.ts';
import { createOpenProjects } from './openProjects.ts';
import { createProjectsFolder } from './projectsFolder.ts';
import { createProjectWatches } from './projectWatches.ts';
import { createStills } from './stills.ts';

/** What the projects need of other concerns. Each is bound by its owner while installing. */
interface ProjectNeighbours {
  /** An agent works in the project. */
  isBusy: (project: Folder) => boolean;
  /** Before a composition is shown: edit ids, stray attributes. */
  repair: (project: Folder) => Promise<void>;
  /** What a duplicate takes along beside the film: history, comments. */
  copyRecords: (source: Folder, copy: Folder) => Promise<void>;
  /** The person's rename, which an undo can take back. */
  renameWithUndo?: (project: Folder, name: string) => Promise<void>;
  /** Nobody has named the project: its first request may. */
  expectTitle?: (project: Folder) => void;
  /** The tokens of the app's own writes among files that have changed. */
  ownWrites: (project: Folder, files: string[]) => string[];
  posters: {
    refreshStale: (list: readonly RecentProject[]) => void;
    refresh: (project: Folder) => void;
    copy: (from: Folder, to: Folder) => Promise<void>;
  };
}

type ServiceHost = Pick<Host, 'paths' | 'emit'>;

function createProjectService({ paths, emit }: ServiceHost, env: NodeJS.ProcessEnv) {
  const neighbours: ProjectNeighbours = {
    isBusy: () => false,
    repair: async () => {},
    copyRecords: async () => {},
    ownWrites: () => [],
    posters: { refreshStale: () => {}, refresh: () => {}, copy: async () => {} },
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
    onLate: () => emit('projects:changed', null),
  });
  const moves = createFolderMoves();
  const watches = createProjectWatches();
  const isBusy = (project: Folder) => neighbours.isBusy(project);
  const renames = createRenames({
    recents,
    moves,
    // What a page shows stays where it is: its film would have to load again.
    isBusy: (project) => isBusy(project) || admittingIn(project) || watches.isWatched(project),
    onNamed: (path, name) => emit('projects:named', { path, name }),
    onMoved: (from, to) => void moved(from, to).catch((failure: unknown) => noteError(failure, 'projectMoved')),
  });
  const maker = createProjectMaker({
    recents,
    projectsRoot: folder.ready,
    filmsFolder: join(paths.resources, 'films'),
    copyRecords: (source, copy) => neighbours.copyRecords(source, copy),
  });

  /** A project lies elsewhere now: pages, pictures and addresses follow. */
  async function moved(from: Folder, to: Folder) {
    await stills.carry(projectIdOf(from), projectIdOf(to));
    if (open.isOpen(from)) open.register(to);
    open.forget(from);
    emit('projects:renamed', { from, project: await describe(to) });
    emit('projects:changed', { path: to });
  }

  /** The project as pages know it. */
  async function describe(path: Folder): Promise<RecentProject> {
    const record = await recents.find(await open.check(path));
    if (!record) throw new Refusal('This project is no longer in your list.');
    return home.describe(record);
  }

  return {
    folder,
    recents,
    open,
    home,
    maker,
    stills,
    moves,
    watches,
    renames,
    imports: createImports(recents, () => folder.path),
    snoozes: createSnoozes(recents, () => emit('projects:changed', null)),
    isBusy,
    renameWithUndo: (project: Folder, name: string) => (neighbours.renameWithUndo ?? renames.rename)(project, name),
    expectTitle: (project: Folder) => neighbours.expectTitle?.(project),
    ownWrites: (project: Folder, files: string[]) => neighbours.ownWrites(project, files),
    get posters() {
      return neighbours.posters;
    },
    moved,
    describe,
    bind: (parts: Partial<ProjectNeighbours>) => void Object.assign(neighbours, parts),

    async openForPage(path: Folder): Promise<OpenedProject> {
      const project = await open.check(path);
      const { movedUp } = await openProject(project, { recents, isBusy, repair: neighbours.repair });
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
