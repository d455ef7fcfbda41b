import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';

import { askCodex } from '../codex/session.ts';
import { userSkillsOf } from '../codex/threadFacts.ts';
import { factsOf, programOf } from '../engines.ts';
import { claudeConfigPath, claudeHome, codexHome } from '../environment/agentHomes.ts';
import { fieldsOf, listOf, textOf } from '../parsers/parser.ts';
import { type Skill, frontMatterOf, skillFileName, skillsIn } from './skillFile.ts';

type Env = NodeJS.ProcessEnv;

/** Where an agent keeps the skills that the person made; nothing for agents that load none. */
export function skillsFolderOf(engine: string, env: Env): Folder | undefined {
  const owner = factsOf(engine)?.ownSkills;
  return owner && join({ claude: claudeHome, codex: codexHome }[owner](env), 'skills');
}

/** `keys`: the names under which the agent knows it, one for each place that it comes from. */
export type PersonSkill = Skill & { keys: string[] };

/**
 * The person's own skills by name, those that they made before those of their account. `ask`: Codex knows of more
 * places than its own folder, and may be started to tell them.
 */
export async function personSkills(engine: string, env: Env, { ask = false } = {}): Promise<PersonSkill[]> {
  const folder = skillsFolderOf(engine, env);
  if (!folder) return [];
  const codex = engine === 'codex' && ask && findProgram(programOf(engine, env), env);
  const told = codex && (await askCodex(codex, env, 'skills/list', { cwds: [], forceReload: true }));
  const own = told ? userSkillsOf(told) : await skillsIn(folder).catch(() => []);
  const synced = engine === 'codex' ? [] : await syncedSkills(env);
  const byName = new Map<string, PersonSkill>();
  for (const skill of [...own, ...synced]) {
    const first = byName.get(skill.name) ?? { ...skill, keys: [] };
    first.keys.push(synced.includes(skill) ? `anthropic-skills:${skill.name}` : skill.name);
    byName.set(skill.name, first);
  }
  return [...byName.values()].toSorted((a, b) => a.name.localeCompare(b.name));
}

/** Plugins that the person has switched on in Claude Code itself. */
export async function personPlugins(engine: string, env: Env) {
  if (engine !== 'claude') return [];
  const read = async (...path: string[]) => fieldsOf(await readJsonOr(join(...path), {}).catch(() => ({}))) ?? {};
  const [settings, installed] = await Promise.all([
    read(claudeHome(env), 'settings.json'),
    read(claudeHome(env), 'plugins', 'installed_plugins.json'),
  ]);
  const keys = Object.entries(fieldsOf(settings.enabledPlugins) ?? {}).flatMap(([key, on]) =>
    on === true ? [key] : [],
  );
  return Promise.all(
    keys.toSorted().map(async (key) => {
      const folder = listOf(fieldsOf(installed.plugins)?.[key])
        .map(({ installPath }) => textOf(installPath))
        .find(Boolean);
      const description = folder ? textOf((await read(folder, '.claude-plugin', 'plugin.json')).description) : '';
      return { id: `plugin:${key}`, key, name: key.split('@')[0]!, description };
    }),
  );
}

/** Skills that Claude Code brought from the person's account. */
async function syncedSkills(env: Env): Promise<Skill[]> {
  const record = claudeConfigPath(env);
  const account = fieldsOf(fieldsOf(await readJsonOr(record, {}).catch(() => ({})))?.oauthAccount);
  const [organization, person] = [textOf(account?.organizationUuid), textOf(account?.accountUuid)];
  if (!isPlainName(organization) || !isPlainName(person)) return [];
  const folder = join(claudeHome(env), 'skills', 'synced', `${organization}_${person}`);
  const manifest = fieldsOf(await readJsonOr(join(folder, 'manifest.json'), {}).catch(() => ({})));
  return listOf(manifest?.skills)
    .map(({ description, name }) => ({ name: textOf(name), description: textOf(description) }))
    .filter(({ name }) => isPlainName(name))
    .map((skill) => ({ ...skill, folder: join(folder, skill.name) }));
}

/** It names one entry of a folder. */
function isPlainName(name: string): boolean {
  return /^[\w-][\w.-]{0,79}$/.test(name);
}

/** The person's own helpers of Claude Code. They know nothing of films, and would take work from the app's skills. */
export async function personAgents(env: Env): Promise<string[]> {
  const folder = join(claudeHome(env), 'agents');
  const files = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.md'));
  const texts = await Promise.all(files.map((name) => readFile(join(folder, name), 'utf8').catch(() => '')));
  return texts
    .map((text) => textOf(frontMatterOf(text).name).trim())
    .filter((name) => /^[\w-]+$/.test(name))
    .toSorted();
}

const mostFiles = 200;

/** What the card of a skill shows; null for one of the person's account whose files are not here yet. */
export async function skillCard({ folder }: Skill): Promise<{ text: string; files: string[]; more: boolean } | null> {
  const text = await unlessMissing(readFile(join(folder, skillFileName), 'utf8'), null);
  if (text === null) return null;
  const files: string[] = [];
  const open = [''];
  for (let inner = open.shift(); inner !== undefined && files.length <= mostFiles; inner = open.shift()) {
    const entries = await readdir(join(folder, inner), { withFileTypes: true }).catch(() => []);
    for (const entry of entries.toSorted((a, b) => (a.name < b.name ? -1 : 1))) {
      if (entry.name.startsWith('.')) continue;
      const path = inner ? `${inner}/${entry.name}` : entry.name;
      if (entry.isDirectory()) open.push(path);
      else files.push(path);
    }
  }
  return { text, files: files.slice(0, mostFiles), more: files.length > mostFiles };
}
