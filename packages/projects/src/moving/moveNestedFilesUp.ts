/*
 * Lifts the content of an inner folder into the project around it and removes the emptied folder.
 * All checks come before the first rename, and a failure after that moves the files back before it
 * is thrown on.
 */
import { noteError } from '@vantora/system/reports/noteError.ts';
import { lstat, readdir, readlink, realpath, rename, rm, rmdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';

/** File managers leave it in every folder that they show. */
const droppedName = '.DS_Store';

/**
 * Puts a project's files back that ended up one folder down. False, and nothing is changed, when anything could be lost
 * by it.
 */
export async function moveNestedFilesUp(
  project: string,
  inner: string,
  mayMove: () => Promise<boolean>,
): Promise<boolean> {
  const [outerNames, innerNames] = await Promise.all([readdir(project), readdir(inner)]);
  const drops =
    outerNames.includes(droppedName) &&
    innerNames.includes(droppedName) &&
    (await lstat(join(inner, droppedName))).isFile();
  // Where both folders have a `.DS_Store`, the inner one is dropped instead of counting as a
  // clash.
  const moving = innerNames.filter((name) => !drops || name !== droppedName);
  // Compared in lower case, since on some disks "Film.html" and "film.html" are the same file.
  const taken = new Set(outerNames.map((name) => name.toLowerCase()));
  const hasOwnFiles = outerNames.some((name) => !name.startsWith('.') && name !== basename(inner));
  if (hasOwnFiles || moving.some((name) => taken.has(name.toLowerCase()))) return false;
  // `mayMove` is asked last, right before the files move, and only when nothing else stands
  // against it.
  if (!(await linksStayInside(inner, drops ? join(inner, droppedName) : undefined)) || !(await mayMove())) return false;

  const moved: string[] = [];
  try {
    for (const name of moving) {
      await rename(join(inner, name), join(project, name));
      moved.push(name);
    }
    if (drops) await rm(join(inner, droppedName));
    // Fails when something has appeared in the folder meanwhile, so a late file isn't deleted with
    // it.
    await rmdir(inner);
    return true;
  } catch (failure) {
    for (const name of moved.reverse()) {
      await rename(join(project, name), join(inner, name)).catch((stuck: unknown) =>
        noteError(stuck, 'moveNestedFilesUp', { left: name }),
      );
    }
    throw failure;
  }
}

/** Whether all links of a folder still lead to the same files once everything has moved together. */
async function linksStayInside(folder: string, dropped?: string): Promise<boolean> {
  const root = await realpath(folder);
  const lostTarget = dropped && (await realpath(dropped));
  // A broken link resolves to an empty text and so counts as outside, as does a link to the
  // dropped file.
  const isInside = (path: string) => path.startsWith(root + sep) && path !== lostTarget;

  async function check(current: string): Promise<boolean> {
    for (const entry of await readdir(current, { withFileTypes: true })) {
      const path = join(current, entry.name);
      if (entry.isDirectory() && !(await check(path))) return false;
      if (!entry.isSymbolicLink()) continue;
      const text = await readlink(path);
      const target = await realpath(path).catch(() => '');
      const depth = relative(root, dirname(path)).split(sep).filter(Boolean).length;
      const climbs = text.split(/[/\\]/).filter((part) => part === '..').length;
      // A link at the top of the folder has depth 0. If it reads "../inner/a.txt", it leads inside
      // today, but it climbs once and would break when the inner folder is gone, so it is refused.
      if (isAbsolute(text) || climbs > depth || !isInside(target)) return false;
    }
    return true;
  }
  return check(root);
}
