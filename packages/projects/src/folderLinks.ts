import { retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { randomUUID } from 'node:crypto';
import { readdir, readlink, rename, symlink, unlink } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';

import type { FolderMove } from './moving/moveNotes.ts';

const renameSoon = (from: string, to: string) => retryWhileBusy(() => rename(from, to));

/** Makes a link to a folder name another one; it is never missing for longer than between two renames. */
export async function pointLink(
  link: string,
  target: string,
  { platform = process.platform as string, move = renameSoon } = {},
): Promise<void> {
  const fresh = join(dirname(link), `.relink-${randomUUID()}`);
  await symlink(target, fresh, 'junction');
  try {
    if (platform !== 'win32') return await move(fresh, link);
    // Windows renames nothing over a link to a folder.
    const aside = join(dirname(link), `.relink-old-${randomUUID()}`);
    await move(link, aside);
    await move(fresh, link).catch(async (failure: unknown) => {
      await move(aside, link).catch(() => {});
      throw failure;
    });
    await unlink(aside).catch(() => {});
  } catch (failure) {
    await unlink(fresh).catch(() => {});
    throw failure;
  }
}

/** Links in a projects folder stand for projects that lie elsewhere; those of moved projects follow them. */
export async function followLinks(folder: string, moves: readonly FolderMove[]): Promise<void> {
  const places = new Map(moves.map(({ from, to }) => [pathKey(from), to]));
  for (const entry of await unlessMissing(readdir(folder, { withFileTypes: true }), [])) {
    const link = join(folder, entry.name);
    const target = entry.isSymbolicLink() ? await readlink(link).catch(() => undefined) : undefined;
    const to = target && places.get(pathKey(resolve(folder, target)));
    if (to) await pointLink(link, to).catch((failure: unknown) => noteError(failure, 'followLinks'));
  }
}
