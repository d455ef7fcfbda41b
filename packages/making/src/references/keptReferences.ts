import type { Folder } from '@vantora/studio-contracts/units.ts';
import { cloneFile } from '@vantora/system/files/cloneCopy.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { mkdir, mkdtemp, readdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const prefix = 'reference-';
const keptMs = 30 * 24 * 3_600_000;

/**
 * Videos that new films shall follow lie here from when they come until a project has them; after a month they go, unless
 * something that the person has begun still names them.
 */
export function createKeptReferences(root: Folder, named: () => Promise<readonly string[]> = async () => []) {
  async function sweep() {
    const wanted = await named();
    for (const name of await readdir(root)) {
      const folder = join(root, name);
      const age = Date.now() - ((await unlessMissing(stat(folder)))?.mtimeMs ?? Date.now());
      if (
        !name.startsWith(prefix) ||
        age <= keptMs ||
        wanted.some((path) => isWithin(normalize(folder), normalize(path)))
      )
        continue;
      await rm(folder, { recursive: true, force: true });
    }
  }

  async function newFolder(): Promise<Folder> {
    await mkdir(root, { recursive: true });
    await sweep().catch((failure: unknown) => noteError(failure, 'sweepReferences'));
    return mkdtemp(join(root, prefix));
  }

  return {
    root,
    newFolder,
    /** Takes over a file that was made for it. `name` is a plain one; answers where it lies. */
    async keep(file: string, name: string): Promise<string> {
      const kept = join(await newFolder(), name);
      await rename(file, kept).catch(() => cloneFile(file, kept)); // it may lie on another disk
      return kept;
    },
    holds: (path: string): boolean => isWithin(normalize(root), normalize(path)),
  };
}

export type KeptReferences = ReturnType<typeof createKeptReferences>;
