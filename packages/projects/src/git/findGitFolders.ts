import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readFile, readdir, readlink, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';

/** Where git folders that arrived from elsewhere are put; under their names there, git finds none of them. */
export const RECEIVED_GIT_FOLDER = '.vantora/received-git';

export interface GitSearch {
  /** Git folders, and files that name one, from the searched folder with "/"; empty for that folder itself. */
  found: string[];
  /** False when a folder could not be read, or there were too many. */
  isWhole: boolean;
  /** When each folder that was read had last changed, in nanoseconds. */
  stamps: Map<string, bigint>;
}

const mostFolders = 5000;
const head = /^(?:ref:\s*refs\/|[\da-f]{40})/i;

/** Whether git would take a folder for a repository's own, whatever it is called. */
async function isGitDir(folder: string): Promise<boolean> {
  try {
    const path = join(folder, 'HEAD');
    const facts = await lstat(path);
    const isHead = facts.isSymbolicLink()
      ? (await readlink(path)).startsWith('refs/')
      : facts.isFile() && facts.size < 1 << 20 && head.test((await readFile(path, 'latin1')).slice(0, 255));
    if (!isHead) return false;
    const common = resolve(folder, (await smallText(join(folder, 'commondir')))?.trim() ?? '');
    return (await Promise.all(['objects', 'refs'].map((name) => stat(join(common, name))))).every((one) =>
      one.isDirectory(),
    );
  } catch {
    return false;
  }
}

/** `.git` may also be a file that says where the folder is. */
export async function isDotGit(path: string): Promise<boolean> {
  return (await isGitDir(path)) || ((await smallText(path).catch(() => ''))?.startsWith('gitdir:') ?? false);
}

/** Nothing for what is no plain file: a pipe would never end. */
export async function smallText(path: string): Promise<string | undefined> {
  const facts = await unlessMissing(stat(path));
  return facts?.isFile() && facts.size < 1 << 20 ? readFile(path, 'utf8') : undefined;
}

export async function findGitFolders(top: string): Promise<GitSearch> {
  const search: GitSearch = { found: [], isWhole: true, stamps: new Map() };
  const waiting = [''];
  for (const way of waiting) {
    if (search.stamps.size >= mostFolders) return { ...search, isWhole: false };
    const folder = join(top, way);
    try {
      search.stamps.set(folder, (await stat(folder, { bigint: true })).ctimeNs);
      const entries = await readdir(folder, { withFileTypes: true });
      if (entries.some(({ name }) => name.toUpperCase() === 'HEAD') && (await isGitDir(folder))) {
        search.found.push(way);
        if (way) continue;
      }
      for (const entry of entries) {
        const inner = way ? `${way}/${entry.name}` : entry.name;
        if (entry.name.toLowerCase() === '.git' && (await isDotGit(join(top, inner)))) search.found.push(inner);
        else if (entry.isDirectory() && inner !== RECEIVED_GIT_FOLDER && entry.name !== 'node_modules')
          waiting.push(inner);
      }
    } catch {
      search.isWhole = false;
    }
  }
  return search;
}
