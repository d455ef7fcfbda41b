/*
 * Plans new texts for files that still name media at an old place. Known moves are first narrowed
 * to those that hold on disk, then each text that can hold addresses is read and rewritten in
 * memory. Nothing is saved here: the caller gets the text before and after.
 */
import { moveReferences } from '@vantora/core/references/moveReferences.ts';
import { holdsAddresses } from '@vantora/core/references/places.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { hasMedia, readRelinks, type Relinks } from './relinks.ts';

/** The texts of the project that name media at a place where it no longer is, with the new place in them. */
export async function planMovedFiles(project: Folder, files: readonly ProjectPath[]): Promise<FileWrite[]> {
  const moved: Relinks = {};
  for (const [from, to] of Object.entries(await readRelinks(project))) {
    const isGone = !from.startsWith('renders/') && !(await hasMedia(project, from));
    // A move counts only if the old place is empty and the new one filled; otherwise a working
    // reference could be turned into a broken one.
    if (to && isGone && (await hasMedia(project, to))) moved[from] = to;
  }
  if (Object.keys(moved).length === 0) return [];
  // The old places no longer exist, so `files` may lack them. Without them here, `has` would deny
  // the very references that are to change.
  const known = new Set([...files, ...Object.keys(moved)]);
  const writes = files.filter(holdsAddresses).map(async (path): Promise<FileWrite[]> => {
    const before = (await readInside(project, path)).toString('utf8');
    const after = moveReferences(before, {
      from: path,
      to: path,
      // `hasOwn` keeps a file called `constructor` from finding something on the object's
      // prototype.
      placeOf: (file) => (Object.hasOwn(moved, file) ? moved[file]! : file),
      has: (file) => known.has(file),
    });
    return after === before ? [] : [{ path, before, after }];
  });
  return (await Promise.all(writes)).flat();
}
