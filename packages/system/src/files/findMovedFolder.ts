import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { unlessMissing } from './retryWhileBusy.ts';

/** Names a folder on its drive, wherever it is moved there. */
export async function folderIdentity(path: string): Promise<string | undefined> {
  const facts = await unlessMissing(stat(path, { bigint: true }));
  return facts?.isDirectory() && facts.ino !== 0n ? `${facts.dev}:${facts.ino}:${facts.birthtimeNs}` : undefined;
}

/** Where a folder lies now that was moved or renamed by hand: beside its old place, one level above or below, or in `places`. */
export async function findMovedFolder(
  from: string,
  identity: string,
  places: readonly string[],
): Promise<string | undefined> {
  const parent = dirname(from);
  const nearby = (await foldersIn(parent)).filter((folder) => folder !== from);
  for (const place of new Set([parent, dirname(parent), ...places, ...nearby])) {
    for (const folder of await foldersIn(place)) {
      if ((await folderIdentity(folder).catch(() => undefined)) === identity) return folder;
    }
  }
  return undefined;
}

async function foldersIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(folder, name));
}
