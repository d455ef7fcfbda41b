import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { readJsonOr } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';

import { factsOf } from '../engines.ts';
import { runFeatures } from '../harness/runRecord.ts';
import { type GuideCopies, type SkillGroup, planningPlugin, studioPlugin } from './guideCopies.ts';
import type { KeptPlugins } from './keptPlugins.ts';
import type { ToolNames } from './markMissingTools.ts';
import { personAgents, personPlugins, personSkills, skillCard } from './personSkills.ts';
import { readPluginRecord, recordFile } from './pluginFolder.ts';
import { type Skill, skillFileName, skillsIn } from './skillFile.ts';
import { type SkillPicks, readPicks, savePick } from './skillPicks.ts';
import { type RunSkill, skillsVariable } from './skillsCommand.ts';

/** What one run of an agent is given to read. */
export interface RunGuides {
  /** Folders in the form that Claude Code loads; the first is the studio's own. */
  plugins: Folder[];
  /** The skills in them, and the person's own that are on. */
  named: RunSkill[];
  /** For the prompt: guides that the person picked for this film. */
  picked: string;
  /** Those of the named ones that it is to work by. */
  inUse: string[];
  /** What of the app is switched on, and the tools that the run has, where those are known. */
  features: string[];
  tools?: ToolNames;
  /** The person's own skills and plugins, by whether they are on here, and helpers that no run of the app uses. */
  pickedSkills: Skill[];
  offSkills: Skill[];
  offPlugins: string[];
  offAgents: string[];
  env: Record<string, string>;
}

export interface GuidedRun {
  engine: string;
  projectPath: Folder;
  instruction?: string;
  formatSkill?: string;
  plugin?: string;
}

interface RunGuidesParts {
  copies: GuideCopies;
  kept?: Pick<KeptPlugins, 'forRun' | 'keptIds'>;
  /** The variables of an engine: another account has other skills. */
  env: (engine: string) => Promise<NodeJS.ProcessEnv>;
  /** Nothing: nobody knows which tools the run has. */
  toolNames: (run: GuidedRun) => Promise<ToolNames | undefined>;
  features?: () => string[];
  /** The person's side of the trial of remade films, where they take part. */
  reverseVariant?: () => string | undefined;
}

/** Tools that the texts name and that not every copy of the app has. */
const sometimes = ['voice.transcribeAudio', 'media.find'];
/** Workflows that need more than an agent; the others are always there to pick. */
const needsFeature = new Set(['viral-clone', 'style-sampling', 'avatar-footage']);
/** Launches are asked for in every kind of words, so their guide is always at hand. */
const alwaysOn = 'moment-film';

/** It rebuilds a video from one that exists. */
const REVERSE_SKILL = 'viral-clone';
const clone = `workflow:${REVERSE_SKILL}`;
/** The person has switched it on themselves; else it counts only for requests that ask for it. */
const standingClone = `${clone}:standing`;
const asksForClone = /\b(?:clone|remake|recreate|re-?do|copy)\b.{0,40}\b(?:video|reel|clip|short|tiktok)\b/i;

const pluginOf = ({ folder }: Skill) => dirname(dirname(folder));
const fileOf = ({ folder }: Skill) => join(folder, skillFileName);
const pluginsOn = () => flagNow('desktop-plugins') === true;

async function skillsOfGroup(copy: Folder, group: SkillGroup): Promise<Skill[]> {
  const names = (await unlessMissing<string[], string[]>(readdir(join(copy, group)), [])).toSorted();
  return (await Promise.all(names.map((name) => skillsIn(join(copy, group, name, 'skills'))))).flat();
}

/** Which skills there are, which are on in a project, and what a run gets of them. */
export function createRunGuides(parts: RunGuidesParts) {
  const { copies, env, features = runFeatures, kept, reverseVariant, toolNames } = parts;
  const shelves = new Map<Folder, ReturnType<typeof readShelf>>();

  async function readShelf(copy: Folder) {
    const [formats, workflows, builtIn] = await Promise.all(
      (['formats', 'workflows', 'plugins-built-in'] as const).map((group) => skillsOfGroup(copy, group)),
    );
    const always = await Promise.all(
      [studioPlugin, planningPlugin].map((name) => skillsIn(join(copy, name, 'skills'))),
    );
    return { always: always.flat(), formats: formats!, workflows: workflows!, builtIn: builtIn! };
  }

  /** The app's own skills that can be had now. */
  async function shelf(tools?: ToolNames) {
    const copy = await copies.copyFor({ tools });
    const reading = shelves.get(copy) ?? readShelf(copy);
    shelves.set(copy, reading);
    // Whoever asks once more gets another try.
    reading.catch(() => shelves.delete(copy));
    const { builtIn, workflows, ...others } = await reading;
    const on = features();
    return {
      ...others,
      workflows: workflows.filter(({ name }) => !needsFeature.has(name) || on.includes(name)),
      builtIn: pluginsOn() ? builtIn : [],
    };
  }

  async function workflowsFor({ instruction = '', projectPath }: GuidedRun, workflows: Skill[], picks: SkillPicks) {
    const isAsked = asksForClone.test(instruction) && workflows.some(({ name }) => name === REVERSE_SKILL);
    if (isAsked && !picks[clone])
      await savePick(projectPath, clone, true).catch((failure: unknown) => noteError(failure, 'askViralClonePick'));
    return workflows.filter(({ name }) =>
      name === REVERSE_SKILL ? isAsked || picks[standingClone] : picks[`workflow:${name}`],
    );
  }

  async function find(id: string, engine: string): Promise<Skill | undefined> {
    const { always, builtIn, formats, workflows } = await shelf();
    if (id.startsWith('workflow:')) return workflows.find(({ name }) => `workflow:${name}` === id);
    const has = ({ name }: Skill) => name === id;
    return (
      [...always, ...formats, ...builtIn].find(has) ??
      (await personSkills(engine, await env(engine), { ask: true })).find(has)
    );
  }

  return {
    async forRun(run: GuidedRun): Promise<RunGuides> {
      const { engine, formatSkill, plugin, projectPath } = run;
      const [listed, picks, variables] = await Promise.all([
        toolNames(run).catch(() => undefined),
        readPicks(projectPath).catch((): SkillPicks => ({})),
        env(engine),
      ]);
      const tools = listed && { ...listed, known: [...sometimes, ...listed.known] };
      const [{ always, builtIn, formats, workflows }, own, ownPlugins, records = []] = await Promise.all([
        shelf(tools),
        personSkills(engine, variables),
        personPlugins(engine, variables),
        pluginsOn() ? kept?.forRun(projectPath, plugin).catch(() => []) : [],
      ]);
      const keptFolders = await Promise.all(records.map((record) => copies.copyKept(record, { tools })));
      const keptSkills = (await Promise.all(keptFolders.map((folder) => skillsIn(join(folder, 'skills'))))).flat();
      const isKept = ({ name }: Skill) => keptSkills.some((skill) => skill.name === name);
      const chosen = [
        ...formats.filter(({ name }) => picks[name] || name === formatSkill),
        ...(await workflowsFor(run, workflows, picks)),
      ];
      // One that comes with the app is kept by a record of the same name, and then speaks for itself.
      const extra = [
        ...builtIn.filter((skill) => skill.name === plugin || isKept(skill)),
        ...keptSkills.filter(({ name }) => !builtIn.some((skill) => skill.name === name)),
      ];
      const skills = [...new Set([...always, ...formats.filter(({ name }) => name === alwaysOn), ...chosen, ...extra])];
      const variant = run.instruction && chosen.some(({ name }) => name === REVERSE_SKILL) && reverseVariant?.();
      if (variant) track('desktop_reverse_launch', { step: 'skill_started', variant });
      const pickedSkills = own.filter((skill) => picks[skill.name] && existsSync(fileOf(skill)));
      const commandOf = (skill: Skill) =>
        factsOf(engine)?.callsSkills === 'by-command' ? `${basename(pluginOf(skill))}:${skill.name}` : skill.name;
      const ofApp = skills.map((skill) => ({ name: skill.name, command: commandOf(skill), file: fileOf(skill) }));
      return {
        plugins: [...new Set(skills.map(pluginOf))],
        named: [
          ...ofApp,
          ...pickedSkills.map((skill) => ({ name: skill.name, command: skill.keys[0]!, file: fileOf(skill) })),
        ],
        picked: pickedText(chosen, extra, plugin),
        inUse: ['vantora-studio', ...chosen.map(({ name }) => name), ...(plugin ? [plugin] : [])],
        ...{ features: features(), tools, pickedSkills },
        offSkills: own
          .filter(({ name }) => !picks[name])
          .flatMap((skill) => skill.keys.map((name) => ({ ...skill, name }))),
        offPlugins: ownPlugins.filter(({ id }) => !picks[id]).map(({ key }) => key),
        offAgents: engine === 'claude' ? await personAgents(variables) : [],
        env: { [skillsVariable]: JSON.stringify(ofApp), VNA_SKILLS_DIR: dirname(always[0]!.folder) },
      };
    },

    /** All are off until they are picked. Without a project: for a film that does not exist yet. */
    async list(project: Folder | null, engine: string) {
      const variables = await env(engine);
      const [picks, own, yours, plugins] = await Promise.all([
        project === null ? ({} as SkillPicks) : readPicks(project),
        shelf().catch((failure: unknown) => noteError(failure, 'unpackGuides')),
        personSkills(engine, variables, { ask: true }),
        personPlugins(engine, variables),
      ]);
      const row = (id: string, { description, name }: Pick<Skill, 'description' | 'name'>): SkillRow => ({
        id,
        name,
        description,
        on: picks[id] === true,
      });
      const { always = [], formats = [], workflows = [] } = own ?? {};
      const taken = new Set([...always, ...formats, ...workflows].map(({ name }) => name));
      return {
        formats: formats.map((skill) => row(skill.name, skill)),
        workflows: workflows.map((skill) => row(`workflow:${skill.name}`, skill)),
        yours: [
          ...yours
            .filter(({ name }) => !taken.has(name))
            .map((skill) => ({ ...row(skill.name, skill), kind: 'skill' as const })),
          ...plugins.map((plugin) => ({ ...row(plugin.id, plugin), kind: 'plugin' as const })),
        ],
        app: always.map(({ name }) => name),
        appState: own ? ('ready' as const) : ('failed' as const),
      };
    },

    async set(project: Folder, id: string, on: boolean, engine: string): Promise<void> {
      const isPlugin = (await personPlugins(engine, await env(engine))).some((plugin) => plugin.id === id);
      if (!isPlugin && !(await find(id, engine))) throw new Refusal('This skill is no longer there. Pick another one.');
      await savePick(project, id, on);
      if (id === clone) await savePick(project, standingClone, on);
    },

    async card(id: string, engine: string) {
      const skill = await find(id, engine);
      return skill ? skillCard(skill) : null;
    },

    /** A plugin that comes with the app, can open one of these files, and that the person has not kept yet. */
    async pluginOffer(attachments: readonly Attachment[] = []): Promise<{ id: string } | undefined> {
      const endings = attachments.map(({ path }) => extname(path).toLowerCase());
      if (!endings.length) return undefined;
      const [{ builtIn }, keptIds] = await Promise.all([shelf(), kept?.keptIds()]);
      for (const skill of builtIn.filter(({ name }) => !keptIds?.includes(name))) {
        const record = readPluginRecord(await readJsonOr(join(pluginOf(skill), recordFile), {}));
        if (!record) throw new Error(`the ${skill.name} plugin's record is not a plugin record`);
        if (record.opens.some((ending) => endings.includes(ending))) return { id: record.id };
      }
      return undefined;
    },

    /** Names that no skill of the person's can have. `builtIn`: also those of the plugins that come with the app. */
    async ownNames({ builtIn: all = true } = {}): Promise<string[]> {
      const { always, builtIn, formats, workflows } = await readShelf(await copies.copyFor());
      return [...always, ...formats, ...workflows, ...(all ? builtIn : [])].map(({ name }) => name);
    },
  };
}

export type GuideService = ReturnType<typeof createRunGuides>;

function pickedText(chosen: readonly Skill[], plugins: readonly Skill[], wanted: string | undefined): string {
  const list = (skills: readonly Skill[]) => skills.map((skill) => `${skill.name} (${fileOf(skill)})`).join(' and ');
  const [tried, others] = [
    plugins.filter(({ name }) => name === wanted),
    plugins.filter(({ name }) => name !== wanted),
  ];
  return [
    chosen.length &&
      `The person wants this film made after ${list(chosen)}. Read that before larger work on it; a small edit does not need it.`,
    tried.length && `Do this request as ${list(tried)} says.`,
    others.length && `Ways of working that the person kept; read one when they ask for it: ${list(others)}.`,
  ]
    .filter(Boolean)
    .join('\n');
}
