import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';

import type { GuideCopies } from './guideCopies.ts';
import type { KeptPlugins } from './keptPlugins.ts';
import type { ToolNames } from './markMissingTools.ts';
import { personAgents, personSkills, skillCard } from './personSkills.ts';
import { type Skill, skillFileName, skillsIn } from './skillFile.ts';
import { readPicks, savePick } from './skillPicks.ts';

/** What one run of an agent is given to read. */
export interface RunGuides {
  /** Holds the app's skills, each in a folder of its name. */
  skills: Folder;
  /** Folders in the form that Claude Code loads. */
  plugins: Folder[];
  /** For the prompt: guides that the person picked for this film. */
  picked: string;
  /** The person's own skills that they switched off here, and helpers that no run of the app uses. */
  offSkills: Skill[];
  offAgents: string[];
  offPlugins?: string[];
  pickedSkills?: Skill[];
  env?: Record<string, string>;
}

export interface GuidedRun {
  engine: string;
  projectPath: Folder;
  formatSkill?: string;
  plugin?: string;
}

interface RunGuidesParts {
  copies: GuideCopies;
  kept?: Pick<KeptPlugins, 'foldersFor'>;
  env: () => Promise<NodeJS.ProcessEnv>;
  /** Nothing: nobody knows which tools the run has. */
  toolNames: (run: GuidedRun) => Promise<ToolNames | undefined>;
}

const formatsOf = (plugin: Folder) => skillsIn(join(plugin, 'skills', 'vantora-studio', 'formats'));

/** Which skills there are, which are on in a project, and what a run gets of them. */
export function createRunGuides({ copies, env, kept, toolNames }: RunGuidesParts) {
  async function find(id: string, engine: string): Promise<Skill | undefined> {
    const own = await formatsOf(await copies.folderFor());
    return [...own, ...(await personSkills(engine, await env()))].find(({ name }) => name === id);
  }

  return {
    async forRun(run: GuidedRun): Promise<RunGuides> {
      const { engine, formatSkill, projectPath } = run;
      const tools = toolNames(run).catch(() => undefined);
      const [plugin, keptFolders, picks, variables] = await Promise.all([
        tools.then((names) => copies.folderFor(names)),
        kept?.foldersFor(projectPath, run.plugin).catch(() => []) ?? [],
        readPicks(projectPath).catch(() => ({}) as Record<string, boolean>),
        env(),
      ]);
      const [formats, own] = await Promise.all([formatsOf(plugin), personSkills(engine, variables)]);
      const picked = formats.filter(({ name }) => picks[name] || name === formatSkill);
      return {
        skills: join(plugin, 'skills'),
        plugins: [plugin, ...keptFolders],
        picked: [pickedText(picked), engine === 'claude' ? '' : await keptText(keptFolders)].filter(Boolean).join('\n'),
        offSkills: own.filter(({ name }) => picks[name] === false),
        offAgents: engine === 'claude' ? await personAgents(variables) : [],
      };
    },

    /** The app's kinds of films are off until they are picked; the person's own skills are on until they say no. */
    async list(
      project: Folder,
      engine: string,
    ): Promise<{ formats: SkillRow[]; workflows: SkillRow[]; yours: SkillRow[] }> {
      const [picks, formats, yours] = await Promise.all([
        readPicks(project),
        copies.folderFor().then(formatsOf),
        env().then((variables) => personSkills(engine, variables)),
      ]);
      const rows = (skills: Skill[], usually: boolean) =>
        skills.map(({ description, name }) => ({ id: name, name, description, on: picks[name] ?? usually }));
      const taken = new Set(formats.map(({ name }) => name));
      return {
        formats: rows(formats, false),
        workflows: [],
        yours: rows(
          yours.filter(({ name }) => !taken.has(name)),
          true,
        ),
      };
    },

    async set(project: Folder, id: string, on: boolean, engine: string): Promise<void> {
      if (!(await find(id, engine))) throw new Refusal('This skill is no longer there. Pick another one.');
      await savePick(project, id, on);
    },

    async card(id: string, engine: string) {
      const skill = await find(id, engine);
      return skill ? skillCard(skill) : null;
    },

    /** Names that no skill of the person's can have. */
    async ownNames(): Promise<string[]> {
      const plugin = await copies.folderFor();
      return [...(await skillsIn(join(plugin, 'skills'))), ...(await formatsOf(plugin))].map(({ name }) => name);
    },
  };
}

export type GuideService = ReturnType<typeof createRunGuides>;

/** For agents that do not find them in the folders by themselves. */
async function keptText(plugins: readonly Folder[]): Promise<string> {
  const skills = (await Promise.all(plugins.map((plugin) => skillsIn(join(plugin, 'skills'))))).flat();
  if (skills.length === 0) return '';
  const files = skills.map(({ folder, name }) => `${name} (${join(folder, skillFileName)})`);
  return `Ways of working that the person kept; read one when they ask for it: ${files.join(', ')}.`;
}

function pickedText(picked: readonly Skill[]): string {
  if (picked.length === 0) return '';
  const files = picked.map(({ folder, name }) => `${name} (${join(folder, skillFileName)})`);
  return `The person wants this film made after ${files.join(' and ')}. Read that before larger work on it; a small edit does not need it.`;
}
