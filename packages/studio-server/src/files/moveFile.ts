import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, mkdirInside, readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, retryWhileBusy, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { link, lstat, rename, rm } from 'node:fs/promises';
import { join, posix } from 'node:path';
import { listFiles } from './projectFiles.ts';
import { keepReferences, rewriteReferences } from './rewriteReferences.ts';

const holdsAddresses = /\.(?:html?|css|m?js|json|svg|vtt)$/i;

async function isOneFile(a: string, b: string): Promise<boolean> {
  const [first, second] = await Promise.all([unlessMissing(lstat(a)), unlessMissing(lstat(b))]);
  return first !== undefined && first.ino === second?.ino && first.dev === second.dev;
}

/** Never over another file, also not over one that appears at this moment. Fails with `EEXIST`. */
async function place(from: string, to: string, isFolder: boolean) {
  // On disks that ignore case, a name that changes only its case is there already: it is the file itself.
  if (await isOneFile(from, to)) return rename(from, to);
  if (await unlessMissing(lstat(to))) throw Object.assign(new Error(`${to} exists.`), { code: 'EEXIST' });
  if (isFolder) return retryWhileBusy(() => rename(from, to)); // fails over a folder that holds anything
  try {
    await link(from, to);
  } catch (failure) {
    if (codeOf(failure) === 'EEXIST') throw failure;
    return retryWhileBusy(() => rename(from, to)); // a disk without hard links
  }
  return rm(from);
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
  const paths = (await listFiles(project)).map(({ path }) => path);
  const files = isFolder
    ? paths
        .filter((path) => path.startsWith(`${from}/`))
        .map((path) => [path, to + path.slice(from.length)] as [string, string])
    : [[from, to] as [string, string]];
  const newPaths = new Map(files);
  const staying = paths.filter((path) => !newPaths.has(path));
  const texts: MovePlan['texts'] = new Map();
  for (const path of paths.filter((other) => holdsAddresses.test(other))) {
    const text = (await readInside(project, path)).toString('utf8');
    const now = newPaths.get(path) ?? path;
    // Files that move together keep their way to each other.
    const own =
      now === path ? rewriteReferences(text, path, { from, to, isFolder }, (file) => paths.includes(file)) : text;
    const changed = now === path ? own : keepReferences(own, path, now, staying);
    if (changed !== text) texts.set(now, changed);
  }
  return { isFolder, files, texts };
}

export async function moveFile(project: Folder, from: ProjectPath, to: ProjectPath, plan: MovePlan): Promise<void> {
  const parent = posix.dirname(to);
  if (parent !== '.') await mkdirInside(project, parent);
  await place(await insideProject(project, from), await insideProject(project, to), plan.isFolder);
  for (const [path, text] of plan.texts) await writeInside(project, path, text);
}
