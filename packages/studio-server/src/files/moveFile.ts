import { moveReferences } from '@vantora/core/references/moveReferences.ts';
import { holdsAddresses } from '@vantora/core/references/places.ts';
import { filesAndFolders } from '@vantora/core/references/projectPaths.ts';
import { relabelRenamedMedia } from '@vantora/core/source/relabelRenamedMedia.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, mkdirInside, readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isUtf8 } from 'node:buffer';
import { link, lstat, rename, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { listPaths } from './projectFiles.ts';

async function isOneFile(a: string, b: string): Promise<boolean> {
  const [first, second] = await Promise.all([unlessMissing(lstat(a)), unlessMissing(lstat(b))]);
  return first !== undefined && first.ino === second?.ino && first.dev === second.dev;
}

interface Placed {
  /** Takes the old name away, where it is still there. */
  finish: () => Promise<void>;
  undo: () => Promise<void>;
}

/** Never over another file, also not over one that appears at this moment. Fails with `EEXIST`. */
async function place(from: string, to: string, isFolder: boolean): Promise<Placed> {
  const moved = { finish: async () => undefined, undo: () => rename(to, from) };
  // On disks that ignore case, a name that changes only its case is there already: it is the file itself.
  if (await isOneFile(from, to)) return rename(from, to).then(() => moved);
  if (await unlessMissing(lstat(to))) throw Object.assign(new Error(`${to} exists.`), { code: 'EEXIST' });
  // Fails over a folder that holds anything.
  if (isFolder) return retryWhileBusy(() => rename(from, to)).then(() => moved);
  try {
    await link(from, to);
    return { finish: () => rm(from), undo: () => rm(to) };
  } catch (failure) {
    if (codeOf(failure) === 'EEXIST') throw failure;
    return retryWhileBusy(() => rename(from, to)).then(() => moved); // a disk without hard links
  }
}

export interface MovePlan {
  isFolder: boolean;
  /** Every file that moves, as old and new path. */
  files: [from: ProjectPath, to: ProjectPath][];
  /** Texts in which addresses change, by the path that they have afterwards. */
  texts: Map<ProjectPath, string>;
}

/** What a move would change. */
export async function planMove(project: Folder, from: ProjectPath, to: ProjectPath): Promise<MovePlan> {
  const isFolder = (await lstat(join(project, from))).isDirectory();
  const paths = await listPaths(project);
  const files = isFolder
    ? paths
        .filter((path) => path.startsWith(`${from}/`))
        .map((path) => [path, to + path.slice(from.length)] as [string, string])
    : [[from, to] as [string, string]];
  const newPaths = new Map(files);
  const has = filesAndFolders(paths);
  const placeOf = (path: ProjectPath) =>
    path === from || path.startsWith(`${from}/`) ? to + path.slice(from.length) : path;
  const texts: MovePlan['texts'] = new Map();
  for (const path of paths.filter(holdsAddresses)) {
    const bytes = await readInside(project, path);
    // Written back as UTF-8, a text of another encoding would lose its letters.
    if (!isUtf8(bytes)) continue;
    const text = bytes.toString('utf8');
    const now = newPaths.get(path) ?? path;
    let changed = moveReferences(text, { from: path, to: now, placeOf, has });
    if (!isFolder && isMedia(to) && changed !== text && /\.html?$/i.test(path))
      changed = relabelRenamedMedia(changed, now, posix.basename(from), to);
    if (changed !== text) texts.set(now, changed);
  }
  return { isFolder, files, texts };
}

/** A file keeps both names until all that speaks of it knows the new one: whenever this ends, every address leads to it. */
export async function moveFile(project: Folder, from: ProjectPath, to: ProjectPath, plan: MovePlan): Promise<void> {
  const parent = posix.dirname(to);
  if (parent !== '.') await mkdirInside(project, parent);
  const placed = await place(await insideProject(project, from), await insideProject(project, to), plan.isFolder);
  const before = new Map<ProjectPath, Buffer>();
  try {
    for (const [path, text] of plan.texts) {
      before.set(path, await readInside(project, path));
      await writeInside(project, path, text);
    }
  } catch (failure) {
    for (const [path, text] of before) await writeInside(project, path, text).catch(() => undefined);
    await placed.undo();
    throw failure;
  }
  await placed.finish();
}
