import type { OpenProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import type { Recents } from './list/recents.ts';
import { projectIdOf } from './projectId.ts';

/** Which folder a project's id stands for. Only these folders, and no others, are a page's, an agent's or a request's to name. */
export function createOpenProjects(recents: Pick<Recents, 'read' | 'find'>) {
  const open = new Map<string, OpenProject>();
  /** Where the projects lie that had these ids earlier in this launch. */
  const former = new Map<string, Folder>();

  function register(folder: Folder): OpenProject {
    const dir = normalize(folder);
    const project = { id: projectIdOf(dir), dir };
    open.set(project.id, project);
    former.delete(project.id);
    return project;
  }

  async function byId(id: string): Promise<OpenProject | undefined> {
    const project = open.get(id);
    if (project) return project;
    const record = (await recents.read()).find(({ path }) => projectIdOf(path) === id);
    if (record) return { id, dir: record.path };
    // A page may have left its last edit on the way when the folder moved.
    const now = former.get(id);
    return now === undefined ? undefined : byId(projectIdOf(now));
  }

  return {
    register,
    moved(from: Folder, to: Folder): void {
      if (open.delete(projectIdOf(from))) register(to);
      for (const [id, folder] of former) if (folder === from) former.set(id, to);
      former.set(projectIdOf(from), to);
      former.delete(projectIdOf(to));
    },
    formerly: (id: string) => former.get(id),
    /** The folder has gone, or left the list. */
    forget: (folder: Folder) => void open.delete(projectIdOf(folder)),
    all: () => [...open.values()],
    isOpen: (folder: Folder) => open.has(projectIdOf(folder)),

    /** An open project, or one of the person's list, also by an id that it had earlier in this launch. */
    byId,

    /** Refuses a folder that is none of the person's projects; answers its one spelling. */
    async check(folder: unknown): Promise<Folder> {
      if (typeof folder === 'string') {
        const known = open.get(projectIdOf(folder))?.dir ?? (await recents.find(folder))?.path;
        if (known) return known;
      }
      throw new Refusal('This project is no longer in your list.');
    },
  };
}

export type OpenProjects = ReturnType<typeof createOpenProjects>;
