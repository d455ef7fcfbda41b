import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { historyStart } from './steps.ts';
import type { ServedProject } from '../routes/parts.ts';
import type { ProjectHistories } from './projectHistories.ts';

interface PastProject extends ServedProject {
  /** As it is today. */
  project: Folder;
  unchanged: ReadonlySet<ProjectPath>;
}

/** Projects as they once were, in folders of their own, for as long as somebody looks at them. */
export function createPastProjects({ historyFor }: Pick<ProjectHistories, 'historyFor'>) {
  const open = new Map<string, PastProject>();
  const withFolder = (folder: Folder) => [...open.values()].find(({ dir }) => dir === folder);

  return {
    find: (id: string): ServedProject | undefined => open.get(id),
    has: (folder: Folder) => withFolder(folder) !== undefined,

    /** Where copies of a file are kept: with the project of today, as long as that has the same file. */
    homeOf(folder: Folder, path: ProjectPath): Folder {
      const past = withFolder(folder);
      return past?.unchanged.has(path) ? past.project : folder;
    },

    async show<Result>(
      project: Folder,
      point: string,
      look: (past: ServedProject) => Promise<Result>,
    ): Promise<Result> {
      const history = await historyFor(project);
      const id = `past-${randomUUID()}`;
      const [then, now] = [point, history.list().at(-1)?.id ?? historyStart].map((at) => history.peek(at));
      const unchanged = new Set([...(then ?? [])].flatMap(([path, hash]) => (now?.get(path) === hash ? [path] : [])));
      const past = { id, dir: join(history.home, 'past', id), project, unchanged };
      open.set(id, past);
      try {
        await history.writeOut(point, past.dir);
        return await look(past);
      } finally {
        open.delete(id);
        await rm(past.dir, { recursive: true, force: true });
      }
    },
  };
}

export type PastProjects = ReturnType<typeof createPastProjects>;
