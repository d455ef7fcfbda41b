import { runFile } from '@vantora/system/process/runFile.ts';
import type { Dirent } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';

import { guardedPackage, prunedName } from '../unsearchedFolders.ts';
import type { WalkPlan, WalkRequest } from './walkMessages.ts';

/** Other drives that hang into the home folder are left alone: they may be slow, far away or asleep. */
export async function planWalk(
  { home, mountLister, ...request }: WalkRequest,
  readMounts = readMountTable,
): Promise<WalkPlan> {
  const [{ dev }, table] = await Promise.all([stat(home), readMounts(mountLister)]);
  const inside = [...new Set(mountPointsIn(table))].filter((path) => path.startsWith(home + sep));
  const roots = request.roots.filter((root) => !inside.includes(root) && dirname(root) !== root);
  return { ...request, roots, skip: [...request.skip, ...inside], dev };
}

/** What a kept listing depends on. */
export function rulesKeyOf(plan: WalkPlan): string {
  return JSON.stringify({ ...plan, dev: 0, cache: '' });
}

/** Every text that may name a mount point, of `mount`'s lines and of the system's table alike. */
function mountPointsIn(table: string): string[] {
  return table.split('\n').flatMap((line) => {
    // A path may itself hold " on ".
    const pieces = /^(.*) \([^()]*\)$/.exec(line)?.[1]?.split(' on ') ?? [];
    const listed = pieces.slice(1).map((_piece, at) => pieces.slice(at + 1).join(' on '));
    const field = line.split(' ')[1]?.replace(/\\([0-7]{3})/g, (_all, code) => String.fromCharCode(parseInt(code, 8)));
    return field ? [...listed, field] : listed;
  });
}

/** The names of a folder's folders that the walk may enter; never a link. */
export function kidsOf(folder: string, entries: readonly Dirent[], plan: WalkPlan): string[] {
  return entries
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name)
    .filter((name) => !prunedName(name, plan.pruned) && !guardedPackage(name, plan.packages))
    .filter((name) => !plan.skip.includes(join(folder, name)) || plan.roots.includes(join(folder, name)));
}

async function readMountTable(lister: string): Promise<string> {
  if (!lister) return readFile('/proc/self/mounts', 'utf8').catch(() => '');
  try {
    return (await runFile(lister, [], { timeoutMs: 2000 })).stdout;
  } catch (failure) {
    console.error('[search] could not read the mount table:', (failure as Error).message);
    return '';
  }
}
