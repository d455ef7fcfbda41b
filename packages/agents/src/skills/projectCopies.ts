import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { mkdir, readFile, readdir, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';

import { savePick } from './skillPicks.ts';

const REMOTION_SKILL = 'remotion-to-vantora';

const givenFolders: Record<string, string> = {
  'vantora-core': 'VANTORA_CORE_SKILL_DIR',
  'vantora-studio': 'VANTORA_STUDIO_SKILL_DIR',
  [REMOTION_SKILL]: 'VANTORA_REMOTION_SKILL_DIR',
};

interface ProjectSkills {
  /** The app's skills. */
  source: Folder;
  /** Just made by the app: no link lies in it. */
  project: Folder;
  converted?: boolean;
  /** May name other folders for them, to try a change out. */
  env?: NodeJS.ProcessEnv;
}

/** Gives a new project the guides, for agents that the person starts in its folder. Answers a digest of each, by name. */
export async function copySkillsIntoProject({
  converted,
  env = {},
  project,
  source,
}: ProjectSkills): Promise<Record<string, string>> {
  const folders = [
    'media-use',
    'vantora-core',
    'vantora-studio',
    ...(converted ? [`workflows/${REMOTION_SKILL}`] : []),
  ];
  const copied = folders.map(async (path) => {
    const name = path.split('/').at(-1)!;
    return [name, await copySkill(env[givenFolders[name] ?? ''] ?? join(source, path), name, project)] as const;
  });
  const digests = Object.fromEntries(await Promise.all(copied));
  if (converted) await savePick(project, `workflow:${REMOTION_SKILL}`, true);
  return digests;
}

async function copySkill(folder: Folder, name: string, project: Folder): Promise<string> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  const facts = files.toSorted().map(async (file) => {
    const [path, content] = [relative(folder, file).replaceAll(sep, '/'), await readFile(file)];
    const copy = join(project, '.claude/skills', name, path);
    await mkdir(dirname(copy), { recursive: true });
    await writeFile(copy, content);
    return [path, contentHash(content)];
  });
  return contentHash(JSON.stringify(await Promise.all(facts)));
}
