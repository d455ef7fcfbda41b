import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { readFile, readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

import { fieldsOf, listOf, textOf } from '../parsers/parser.ts';
import { type Skill, frontMatterOf, readSkill, skillFileName, skillsIn } from './skillFile.ts';

/** These know no skills of the person's, or load them by ways of their own. */
const withoutSkills = new Set(['grok', 'opencode', 'copilot', 'hermes', 'openclaw', 'qoder', 'quor']);

type Env = NodeJS.ProcessEnv;

const claudeHome = ({ CLAUDE_CONFIG_DIR }: Env) => CLAUDE_CONFIG_DIR || join(homedir(), '.claude');

/** Where an agent keeps the skills that the person made; nothing for agents that load none. */
export function skillsFolderOf(engine: string, env: Env): Folder | undefined {
  if (withoutSkills.has(engine)) return undefined;
  return join(engine === 'codex' ? env.CODEX_HOME || join(homedir(), '.codex') : claudeHome(env), 'skills');
}

/** The person's own skills, as the agent finds them: by name, those that they made before those of their account. */
export async function personSkills(engine: string, env: Env): Promise<Skill[]> {
  const folder = skillsFolderOf(engine, env);
  if (!folder) return [];
  const found = [...(await skillsIn(folder).catch(() => [])), ...(engine === 'codex' ? [] : await syncedSkills(env))];
  const first = new Map(found.toReversed().map((skill) => [skill.name, skill]));
  return [...first.values()].toSorted((a, b) => a.name.localeCompare(b.name));
}

/** Skills that Claude Code brought from the person's account. */
async function syncedSkills(env: Env): Promise<Skill[]> {
  const record = join(env.CLAUDE_CONFIG_DIR || homedir(), '.claude.json');
  const account = fieldsOf(fieldsOf(await readJsonOr(record, {}).catch(() => ({})))?.oauthAccount);
  const [organization, person] = [textOf(account?.organizationUuid), textOf(account?.accountUuid)];
  if (!isPlainName(organization) || !isPlainName(person)) return [];
  const folder = join(claudeHome(env), 'skills', 'synced', `${organization}_${person}`);
  const manifest = fieldsOf(await readJsonOr(join(folder, 'manifest.json'), {}).catch(() => ({})));
  const names = listOf(manifest?.skills).map(({ name }) => textOf(name));
  const skills = await Promise.all(names.filter(isPlainName).map((name) => readSkill(join(folder, name))));
  return skills.filter((skill) => skill !== undefined);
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

/** What the card of a skill shows. */
export async function skillCard({ folder }: Skill): Promise<{ text: string; files: string[]; more: boolean }> {
  const text = await readFile(join(folder, skillFileName), 'utf8');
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
