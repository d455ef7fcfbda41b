/*
 * Writes a project's files as of one point in its history into a temporary folder, hands that to a
 * callback as a served project, and removes it afterwards. Meanwhile find and has know the copy by
 * its id and its folder.
 */
import type { ServedProject } from '@vantora/studio-server/routes/parts.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectHistories } from './projectHistories.ts';

/** Projects as they once were, in folders of their own, for as long as somebody looks at them. */
export function createPastProjects({ historyFor }: Pick<ProjectHistories, 'historyFor'>) {
  const open = new Map<string, ServedProject>();

  return {
    find: (id: string) => open.get(id),
    has: (folder: Folder) => [...open.values()].some(({ dir }) => dir === folder),

    async show<Result>(
      project: Folder,
      point: string,
      look: (past: ServedProject) => Promise<Result>,
    ): Promise<Result> {
      const history = await historyFor(project);
      // A fresh id each time, so that two looks at the same point do not share a folder.
      const id = `past-${randomUUID()}`;
      const past = { id, dir: join(history.home, 'past', id), title: 'Earlier' };
      // Entered before the files are written, so has already knows the folder while it fills.
      open.set(id, past);
      try {
        await history.writeOut(point, past.dir);
        return await look(past);
      } finally {
        // Also reached when writing or looking fails. The entry goes first, so nobody finds a
        // folder that is being deleted, and force accepts one that was never made.
        open.delete(id);
        await rm(past.dir, { recursive: true, force: true });
      }
    },
  };
}

export type PastProjects = ReturnType<typeof createPastProjects>;
