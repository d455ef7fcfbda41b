import { escapePattern } from '@vantora/studio-contracts/escapePattern.ts';
import { withPlainNames } from '@vantora/core/references/projectPaths.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside, removeInside, replaceUnder } from '@vantora/system/files/insideProject.ts';
import { heldByAnotherProgram, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { copyFile, lstat, open, rename, rm, rmdir } from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';
import { hashFile } from '../files/hashing.ts';
import { readFacts, sideFolder } from '../files/projectFiles.ts';
import type { ContentStore } from './contentStore.ts';
import { refused } from './refusals.ts';

/** Null: there shall be no such file. */
export type Wanted = Map<ProjectPath, string | null>;

const isPage = (path: string) => /\.(?:html?|css)$/i.test(path);
const longestAddress = 300;

/**
 * Deletions that must not happen: a page that stays, or comes back, still names the file. What stays can be a page that
 * names further ones.
 */
export async function stillNamed(
  wanted: Wanted,
  now: ReadonlyMap<ProjectPath, { hash: string }>,
  contents: ContentStore,
): Promise<Set<ProjectPath>> {
  const deleted = new Set([...wanted].filter(([, hash]) => hash === null).map(([path]) => path));
  const kept = new Set<ProjectPath>();
  if (!deleted.size) return kept;
  const hashAfter = (path: ProjectPath) => (wanted.has(path) ? wanted.get(path) : now.get(path)?.hash);
  const stays = (path: ProjectPath) => Boolean(hashAfter(path));
  const files = new Set([...wanted.keys()].filter(isPage));
  for (const path of now.keys()) if (isPage(path)) files.add(path);
  const pages = [...files].flatMap((path) => {
    const hash = hashAfter(path);
    return hash ? [[path, hash] as const] : [];
  });
  // The list grows while it is read.
  for (const [page, hash] of pages) {
    if (!contents.has(hash)) continue;
    const text = withPlainNames((await contents.read(hash)).toString('utf8'));
    for (const path of deleted) {
      if (kept.has(path) || !names(page, text, path, stays)) continue;
      kept.add(path);
      if (isPage(path)) pages.push([path, now.get(path)!.hash]);
    }
  }
  return kept;
}

/**
 * Addresses lead from the page's folder or from the project's, and scripts put them together. So every mention of the
 * file's name counts, unless it plainly leads to another file that stays.
 */
function names(page: ProjectPath, text: string, path: ProjectPath, stays: (path: ProjectPath) => boolean): boolean {
  const name = posix.basename(path);
  const mentions = text.matchAll(new RegExp(`(?<=["'\`(=/,}\\s])${escapePattern(name)}(?=["'\`)?#,\\s>])`, 'g'));
  return [...mentions].some(({ index }) => {
    const [way] = /[^"'`(=]*$/.exec(text.slice(Math.max(0, index - longestAddress), index))!;
    const meant = [posix.join(posix.dirname(page), way + name), posix.normalize(way + name)];
    return meant.includes(path) || !meant.some(stays);
  });
}

/** Refuses before anything is written where a file or folder stands in the way of a wanted one. */
export async function checkWay(project: Folder, wanted: Wanted): Promise<void> {
  for (const [path, hash] of wanted) {
    if (hash === null) continue;
    const own = await unlessMissing(lstat(join(project, path)));
    if (own && !own.isFile()) throw refused.inTheWay(path);
    for (let folder = dirname(path); folder !== '.'; folder = dirname(folder)) {
      const found = await unlessMissing(lstat(join(project, folder)));
      if (found && !found.isDirectory() && wanted.get(folder) !== null) throw refused.inTheWay(folder);
    }
  }
}

export interface WriteBackParts {
  project: Folder;
  contents: ContentStore;
  /** The facts that a file had when its content was last looked at. */
  keyOf: (path: ProjectPath) => number | undefined;
}

const foldersOf = (path: ProjectPath): ProjectPath[] =>
  path.split('/').map((_, depth, parts) => parts.slice(0, depth).join('/'));

/**
 * All that is wanted lies ready on the project's disk before the first file is touched: where there is no room for it,
 * nothing changes. Deletions come last, since a page may name those files until it is written; first come only those that
 * make room, where a folder takes the place of a file or a file that of a folder.
 */
export async function writeBack({ project, contents, keyOf }: WriteBackParts, wanted: Wanted): Promise<void> {
  for (const path of wanted.keys()) {
    const known = keyOf(path);
    if (known && (await readFacts(project, path))?.key !== known) throw refused.changedMeanwhile(path);
  }
  const room = await mkdirInside(project, `${sideFolder}/incoming/${randomUUID()}`);
  try {
    const ready = new Map<ProjectPath, string>();
    for (const [path, hash] of wanted) {
      if (hash === null) continue;
      const file = join(room, String(ready.size));
      if (!(await contents.place(hash, file))) throw refused.contentGone(path);
      ready.set(path, file);
    }
    const folders = new Set([...ready.keys()].flatMap(foldersOf));
    const isInTheWay = (path: ProjectPath) => folders.has(path) || foldersOf(path).some((folder) => ready.has(folder));
    const gone = [...wanted].flatMap(([path, hash]) => (hash === null ? [path] : []));
    const remove = async (paths: readonly ProjectPath[]) => {
      for (const path of paths) {
        await removeInside(project, path);
        await removeEmptyFolders(project, dirname(path));
      }
    };
    await remove(gone.filter(isInTheWay));
    for (const [path, file] of ready) await putBack(project, path, file, contents, wanted.get(path)!);
    await remove(gone.filter((path) => !isInTheWay(path)));
  } finally {
    await rm(room, { recursive: true, force: true });
  }
}

async function putBack(project: Folder, path: ProjectPath, ready: string, contents: ContentStore, hash: string) {
  try {
    await replaceUnder(project, path, (temporary) => rename(ready, temporary));
  } catch (failure) {
    // A program that holds the file open keeps it from being replaced, not from being written.
    const kept = contents.pathOf(hash);
    if (process.platform !== 'win32' || !kept || !heldByAnotherProgram(failure)) throw failure;
    const file = join(project, path);
    await copyFile(kept, file);
    const written = await open(file, 'r+');
    await written.sync().finally(() => written.close());
    if ((await hashFile(file)) !== hash)
      throw new Error('The file was written in place, but it does not match the copy history kept.', {
        cause: failure,
      });
  }
}

async function removeEmptyFolders(project: Folder, folder: string) {
  for (let left = folder; left !== '.'; left = dirname(left)) {
    try {
      await rmdir(join(project, left));
    } catch {
      return; // it still holds something
    }
  }
}
