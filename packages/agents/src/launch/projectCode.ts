import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readFile, readdir, realpath, stat } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';

import { parseSettings } from './ownSettings.ts';

export interface ProjectCode {
  /** Where it lies, from the project on. */
  places: string[];
  /** Changes with what is in it. */
  stamp: string;
}

const settingsFiles = ['opencode.json', 'opencode.jsonc', '.opencode/opencode.json', '.opencode/opencode.jsonc'];
const pluginFolders = ['.opencode/plugin', '.opencode/plugins'];

/** A folder and those above it, nearest first; links are followed. */
export async function foldersUpwards(folder: Folder): Promise<Folder[]> {
  const folders = [await realpath(folder).catch(() => folder)];
  for (let above = dirname(folders[0]!); above !== folders.at(-1); above = dirname(above)) folders.push(above);
  return folders;
}

/**
 * The plugins that OpenCode runs as it begins to work in a project. No option keeps it from that, not even the one that
 * switches the project's settings off. It looks as far up as the top of the repository.
 */
export async function opencodeProjectCode(project: Folder): Promise<ProjectCode | undefined> {
  const upwards = await foldersUpwards(project);
  const hasGit = await Promise.all(upwards.map((folder) => stat(join(folder, '.git')).catch(() => undefined)));
  const searched = upwards.slice(0, Math.max(1, hasGit.findIndex(Boolean) + 1));
  const found: [path: string, content: string][] = [];
  for (const folder of searched) {
    for (const name of settingsFiles) {
      const text = await readFile(join(folder, name), 'utf8').catch(() => undefined);
      const settings = text === undefined ? {} : parseSettings(text);
      const names = settings?.plugin;
      // What this cannot read, OpenCode may be able to.
      if (!settings || (Array.isArray(names) ? names.length : names)) found.push([join(folder, name), text!]);
    }
    for (const name of pluginFolders) {
      for (const file of await readdir(join(folder, name)).catch(() => [])) {
        const path = join(folder, name, file);
        found.push([path, await readFile(path, 'utf8').catch(() => '')]);
      }
    }
  }
  if (!found.length) return undefined;
  return { places: found.map(([path]) => relative(upwards[0]!, path)), stamp: contentHash(JSON.stringify(found)) };
}
