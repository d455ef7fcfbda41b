import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { createHash } from 'node:crypto';
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';

const copyShape = z.object({
  project: z.string(),
  identity: z.string(),
  /** Null: there were received files, and which is no longer known. */
  files: z.array(z.string()).nullable(),
  seenAt: z.number(),
});
type ReceivedCopy = z.infer<typeof copyShape>;

const forgottenMs = 180 * 86_400_000;

const nameOf = (project: Folder) => `${createHash('sha256').update(project).digest('hex').slice(0, 32)}.json`;

/** The same after a move or a rename. The drive has no part in it: it is numbered anew whenever it is plugged in. */
const identityOf = (project: Folder) =>
  stat(project).then(
    ({ ino, birthtimeMs }) => `${ino}:${birthtimeMs}`,
    () => undefined,
  );

/** The app's own copies of what projects have received: a project's record can be damaged, or emptied on purpose. */
export function createReceivedCopies(folder: Folder) {
  const copies = new Map<Folder, ReceivedCopy>();
  const damaged = new Set<string>();
  let loading: Promise<void> | undefined;

  async function load(): Promise<void> {
    for (const name of await readdir(folder).catch(() => [])) {
      if (!name.endsWith('.json')) continue;
      const copy = copyShape.safeParse(await readJsonOr(join(folder, name), null).catch(() => null)).data;
      if (!copy || nameOf(copy.project) !== name) damaged.add(name);
      else if (Date.now() - copy.seenAt > forgottenMs && !(await identityOf(copy.project)))
        await rm(join(folder, name), { force: true });
      else copies.set(copy.project, copy);
    }
  }

  async function save(copy: ReceivedCopy): Promise<ReceivedCopy> {
    await writeJson(join(folder, nameOf(copy.project)), copy);
    damaged.delete(nameOf(copy.project));
    copies.set(copy.project, copy);
    return copy;
  }

  return {
    /** `project` is a real path. */
    async find(project: Folder): Promise<ReceivedCopy | undefined> {
      await (loading ??= load());
      if (!copies.size && !damaged.size) return undefined;
      const identity = await identityOf(project);
      if (!identity) return undefined;
      // Another folder may lie where a received one once did.
      if (copies.get(project)?.identity === identity) return copies.get(project);
      if (damaged.has(nameOf(project))) return save({ project, identity, files: null, seenAt: 0 });
      for (const copy of copies.values()) {
        if (copy.identity !== identity || (await identityOf(copy.project)) === identity) continue;
        const moved = await save({ ...copy, project });
        copies.delete(copy.project);
        await rm(join(folder, nameOf(copy.project)), { force: true });
        return moved;
      }
      return undefined;
    },

    async keep(project: Folder, files: ProjectPath[]): Promise<void> {
      const identity = await identityOf(project);
      if (identity) await save({ project, identity, files, seenAt: Date.now() });
    },
  };
}
