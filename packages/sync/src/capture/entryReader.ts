import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { realpathSync, statSync, type Stats } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { staysHere } from '../paths/pathPolicy.ts';

export type Entry =
  | { at: 'file'; real: string; stat: Stats }
  | { at: 'out'; why: 'broken' | 'folder' | 'special-file' | 'private-link' };

/**
 * What a path of the project stands for, also through links. Nothing that a link reaches outside the project ever leaves
 * the computer, nor what stays on it inside: whoever writes into a project could name any file of the person's.
 *
 * `root` is the project's real path. Only for threads that may wait for the disk.
 */
export function readEntry(root: Folder, path: ProjectPath): Entry {
  const out = (why: Extract<Entry, { at: 'out' }>['why']): Entry => ({ at: 'out', why });
  let found: { real: string; stat: Stats };
  try {
    const real = realpathSync.native(join(root, path));
    found = { real, stat: statSync(real) };
  } catch {
    return out('broken');
  }
  if (found.stat.isDirectory()) return out('folder');
  if (!found.stat.isFile()) return out('special-file');
  const way = relative(root, found.real).split(sep).join('/');
  // On another drive of Windows the way is a whole path.
  const isInside = way !== '..' && !way.startsWith('../') && join(root, way) === found.real;
  return isInside && !staysHere(way, false) ? { at: 'file', ...found } : out('private-link');
}
