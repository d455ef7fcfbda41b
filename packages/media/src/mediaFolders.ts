/*
 * Lists the folders of a project that may hold media, and makes new ones there after checking the
 * name and the parent folder. What is hidden from media is neither listed nor made.
 */
import { hiddenFromMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { mkdir, readdir, stat } from 'node:fs/promises';
import { join, posix } from 'node:path';

const deepest = 8;

/** Where the person may keep media; not the app's own folders. */
export async function listMediaFolders(project: Folder): Promise<ProjectPath[]> {
  const found: ProjectPath[] = [];
  const walk = async (folder: ProjectPath, depth: number): Promise<void> => {
    // A folder that can't be read counts as empty.
    const entries = await readdir(join(project, folder), { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      const path = posix.join(folder, entry.name).normalize('NFC');
      // A symbolic link is not a directory here, so links can't lead the walk in circles.
      if (!entry.isDirectory() || hiddenFromMedia(path)) continue;
      found.push(path);
      // The top level is depth 1, so paths of up to eight names are listed.
      if (depth < deepest) await walk(path, depth + 1);
    }
  };
  await walk('', 1);
  return found.toSorted();
}

/** `begin` runs when all is in order, right before the folder is made. */
export async function createMediaFolder(
  project: Folder,
  path: unknown,
  begin: () => void | Promise<void> = () => {},
): Promise<ProjectPath> {
  if (typeof path !== 'string' || path === '' || hiddenFromMedia(path))
    throw new Refusal('Choose a visible folder name.');
  const names = path.split('/');
  // 'assets//b' has an empty name in the middle, which the pattern refuses. It allows dots, so '.'
  // and '..' need their own check.
  if (names.some((name) => !/^[\p{L}\p{M}\p{N}_.~ -]+$/u.test(name) || name === '.' || name === '..'))
    throw new Refusal('Use letters, numbers, spaces, - _ . or ~ in the name.');
  const parent = names.length > 1 ? await insideProject(project, posix.dirname(path)).catch(() => undefined) : project;
  const facts = parent === undefined ? undefined : await stat(parent).catch(() => undefined);
  if (!facts?.isDirectory()) throw new Refusal('Choose a folder in this project.');
  await begin();
  try {
    // Not recursive, so a name that is taken fails with EEXIST instead of passing silently.
    await mkdir(join(parent!, names.at(-1)!));
  } catch (failure) {
    if (codeOf(failure) !== 'EEXIST') throw failure;
    throw new Refusal('That name is already here. Choose another name.', { cause: failure });
  }
  return path;
}
