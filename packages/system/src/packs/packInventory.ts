import { readdir } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';

import { hashOf } from './downloadChecked.ts';

const atOnce = 8;

/**
 * The SHA-256 of each file of an unpacked folder, but for those that `files` names. Null when it holds what no pack
 * brings: a link that `links` does not name, a socket, a device.
 */
export async function packInventory(
  folder: string,
  { links, files }: { links: readonly string[]; files: readonly string[] },
): Promise<Record<string, string> | null> {
  const paths: string[] = [];
  const folders = [folder];
  for (const parent of folders) {
    for (const entry of await readdir(parent, { withFileTypes: true })) {
      const place = join(parent, entry.name);
      const path = relative(folder, place).replaceAll(sep, '/');
      if (entry.isDirectory()) folders.push(place);
      else if (!entry.isFile() && !(entry.isSymbolicLink() && links.includes(path))) return null;
      else if (entry.isFile() && !files.includes(path)) paths.push(path);
    }
  }
  const digests: Record<string, string> = {};
  const work = async () => {
    for (let path = paths.pop(); path !== undefined; path = paths.pop())
      digests[path] = (await hashOf(join(folder, path))).digest('hex');
  };
  await Promise.all(Array.from({ length: atOnce }, work));
  return digests;
}
