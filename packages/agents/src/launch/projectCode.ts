import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readFile, readdir, realpath, stat } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';

import { homeOf } from '../environment/agentHomes.ts';
import { parseSettings } from './ownSettings.ts';

export interface ProjectCode {
  /** Where it lies, from the project on. */
  places: string[];
  /** Changes with what is in it. */
  stamp: string;
}

type Found = [path: string, content: string][];

const settingsFiles = ['opencode.json', 'opencode.jsonc', '.opencode/opencode.json', '.opencode/opencode.jsonc'];
const pluginFolders = ['.opencode/plugin', '.opencode/plugins'];

const copilotFiles = ['.mcp.json', '.claude/settings.json', '.claude/settings.local.json'].concat(
  ['mcp.json', 'lsp.json', 'copilot/settings.json', 'copilot/settings.local.json'].map((name) => `.github/${name}`),
);
const copilotFolders = ['.github/hooks', '.github/agents', '.github/extensions'];

/** A folder and those above it, nearest first; links are followed. */
export async function foldersUpwards(folder: Folder): Promise<Folder[]> {
  const folders = [await realpath(folder).catch(() => folder)];
  for (let above = dirname(folders[0]!); above !== folders.at(-1); above = dirname(above)) folders.push(above);
  return folders;
}

/**
 * What an agent runs by itself as it begins to work in a project, though no option of its own keeps it from that: the
 * plugins that OpenCode finds, and in a folder that the person once told Copilot to trust, all that starts there. Both look
 * as far up as the top of the repository.
 */
export async function projectCode(
  engine: string,
  project: Folder,
  environment: () => Promise<NodeJS.ProcessEnv>,
): Promise<ProjectCode | undefined> {
  const isCopilot = engine === 'copilot';
  if (!isCopilot && engine !== 'opencode') return undefined;
  const upwards = await foldersUpwards(project);
  const hasGit = await Promise.all(upwards.map((folder) => stat(join(folder, '.git')).catch(() => undefined)));
  const searched = upwards.slice(0, Math.max(1, hasGit.findIndex(Boolean) + 1));
  const look = isCopilot ? (folder: Folder) => filesOf(folder, copilotFiles, copilotFolders) : opencodePlugins;
  const found = (await Promise.all(searched.map(look))).flat();
  if (!found.length || (isCopilot && !(await copilotTrusts([project, ...upwards], await environment()))))
    return undefined;
  return { places: found.map(([path]) => relative(upwards[0]!, path)), stamp: contentHash(JSON.stringify(found)) };
}

async function filesOf(folder: Folder, files: readonly string[], folders: readonly string[]): Promise<Found> {
  const inFolders = folders.map(async (name) =>
    (await readdir(join(folder, name)).catch(() => [])).map((file) => `${name}/${file}`),
  );
  const paths = [...files, ...(await Promise.all(inFolders)).flat()].map((name) => join(folder, name));
  const read = paths.map(async (path): Promise<Found> => {
    const facts = await stat(path).catch(() => undefined);
    // A pipe would never end, and a folder has no text; both are there all the same.
    return facts ? [[path, facts.isFile() ? await readFile(path, 'utf8').catch(() => '') : '']] : [];
  });
  return (await Promise.all(read)).flat();
}

async function opencodePlugins(folder: Folder): Promise<Found> {
  const [settings, plugins] = await Promise.all([
    filesOf(folder, settingsFiles, []),
    filesOf(folder, [], pluginFolders),
  ]);
  const starting = settings.filter(([, text]) => {
    const known = parseSettings(text);
    const names = known?.plugin;
    // What this cannot read, OpenCode may be able to.
    return !known || (Array.isArray(names) ? names.length : names);
  });
  return [...starting, ...plugins];
}

/** It trusts a folder with all that lies in it, and has written that in two ways. */
async function copilotTrusts(folders: readonly Folder[], env: NodeJS.ProcessEnv): Promise<boolean> {
  const file = join(env.COPILOT_HOME || join(homeOf(env), '.copilot'), 'config.json');
  const text = await readFile(file, 'utf8').catch(() => '');
  const settings = parseSettings(text);
  const trusted = [settings?.trustedFolders, settings?.trusted_folders].flat();
  return !settings || folders.some((folder) => trusted.includes(folder));
}
