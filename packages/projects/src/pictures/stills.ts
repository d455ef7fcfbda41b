import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { cp, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { POSTER_FILE, hoverFileName } from './posterRecord.ts';

/** The pictures of the projects, a folder for each project's id. They can be made anew at any time. */
export function createStills(root: string) {
  const folderOf = (id: string) => join(root, id);
  return {
    root,
    folderOf,
    posterFile: (id: string) => join(root, id, POSTER_FILE),
    hoverFile: (id: string, number: number) => join(root, id, hoverFileName(number)),

    posterTime: (id: string): Promise<Epoch | undefined> =>
      stat(join(root, id, POSTER_FILE)).then(
        ({ mtimeMs }) => Math.floor(mtimeMs),
        () => undefined,
      ),

    remove: (id: string) => rm(folderOf(id), { recursive: true, force: true }),
    /** Takes the pictures along when a project is moved or copied, so that nothing is captured twice. */
    async carry(from: string, to: string, { copy = false } = {}): Promise<void> {
      await rm(folderOf(to), { recursive: true, force: true });
      const carry = copy ? cp(folderOf(from), folderOf(to), { recursive: true }) : rename(folderOf(from), folderOf(to));
      await carry.catch(() => {}); // no picture yet
    },
  };
}
