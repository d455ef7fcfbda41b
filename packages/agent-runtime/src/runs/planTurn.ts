/*
 * Turns a job and the facts of one turn into a plan: the prompt, the text for the agent's input, a
 * string to compare processes by, and a `spawn` to be called later. Planning settles options and
 * input at once, while tool rights and private files are made only inside `spawn`, whose `release`
 * takes them back. An agent that the person has added branches off early to a simpler plan without
 * tools or private files.
 */
import { randomUUID } from 'node:crypto';

import { engineArgs, takesTurns } from '../agents/commandLines/engineArgs.ts';
import {
  type RunEndpoints,
  type RunOptions,
  addressVariable,
  tokenVariable,
} from '../agents/commandLines/runOptions.ts';
import type { CustomEngine } from '../agents/customEngine.ts';
import type { EngineId } from '../agents/engineFacts.data.ts';
import { factsOf, programOf } from '../agents/engines.ts';
import type { RunGuides } from '../agents/skills/runGuides.ts';
import { prepareEngine } from '../agents/prepareEngine.ts';
import { type SpawnPlan, hideToolToken, removeFolders } from '../agents/processes/spawnPlan.ts';
import { turnInput } from '../agents/turnInput.ts';
import { onboardingPreamble } from '../guidance/coreGuide.data.ts';
import { coreGuideText } from '../guidance/coreGuide.ts';
import type { JobRecord } from './jobRecord.ts';
import { runFolders } from './runFolders.ts';

export interface TurnFacts {
  env: NodeJS.ProcessEnv;
  access: 'auto' | 'full';
  prompt: string;
  resume?: string;
  tools?: RunTools;
  guides?: RunGuides;
  withoutThinking?: boolean;
}

/** The app's own tools. Each agent process gets a right to them that ends with it. */
export interface RunTools {
  /** `key` stands for the process; nothing: it gets no tools. */
  open: (key: string, run: Pick<JobRecord, 'engine' | 'projectPath'>) => Promise<RunEndpoints | undefined>;
  /**
   * Also called for a key that was never opened, as in onboarding, or whose opening failed, so it
   * must bear an unknown key.
   */
  close: (key: string) => void;
}

export interface TurnPlan {
  prompt: string;
  resumed?: string;
  /** What the agent reads: the prompt in the engine's own form. */
  input: string;
  /** Served by the project's chat process. */
  inChat: boolean;
  /** Equal for turns that one process can serve. */
  terms: string;
  /** Makes the private files; they go with the process. */
  spawn: () => Promise<SpawnPlan>;
}

/** How a job's next turn is started. */
export function planTurn(
  job: Pick<JobRecord, 'engine' | 'projectPath'> & Partial<JobRecord>,
  facts: TurnFacts,
): TurnPlan {
  const { _program: own, projectPath: project } = job;
  // The cast checks nothing: a job with its own program can carry another id, and leaves through
  // `own` before `engineArgs` is reached.
  const engine = job.engine as EngineId;
  const { access, env, guides, prompt, resume, tools, withoutThinking } = facts;
  const onboarding = job.kind === 'onboarding';
  // A new conversation gets a fresh id with each plan, which is why `terms` blanks it out.
  const session = resume ?? randomUUID();
  const system = coreGuideText(engine, guides?.skills);
  const folders = runFolders(project, job.attachments, access);
  const { offAgents, offSkills, plugins = [] } = guides ?? {};
  const options: RunOptions = {
    access,
    session,
    ...(onboarding
      ? { ...folders, mode: 'onboarding' as const, editPaths: job._editPaths }
      : {
          readDirs: [...folders.readDirs, ...plugins],
          readOnlyDirs: [...folders.readOnlyDirs, ...plugins],
          asks: true,
          system,
          pluginDirs: plugins,
          offSkills,
          offAgents,
        }),
    ...(job.model && { model: job.model }),
    ...(job.effort && { effort: job.effort }),
    ...(job.fast && { fast: true }),
    ...(resume && { resume }),
    ...(withoutThinking && { withoutThinking }),
  };
  // Onboarding has no `system` in its options, so its standing words travel in the prompt. The
  // plan at the end hands back the bare `prompt`, so planning again from it adds them once.
  const words = onboarding ? `${onboardingPreamble}\n\n${prompt}` : prompt;
  const runEnv = { ...env, VANTORA_DESKTOP_PROJECT: project, PWD: project };
  if (own) return planOwnTurn(own, { project, input: turnInput('', words, system), prompt: words, env: runEnv });
  // Fixed names stand in while planning, for `args` and `terms`. `spawn` leaves them out and takes
  // what `prepareEngine` answers.
  const promptFiles = engine === 'grok' ? { promptFile: 'prompt', agentFile: 'agent' } : {};
  const args = engineArgs(engine, project, { ...options, ...promptFiles });
  const inChat = engine === 'claude' && takesTurns(args);

  async function spawn(): Promise<SpawnPlan> {
    const program = programOf(engine, env);
    const toolsKey = randomUUID();
    // `release` reads this list when it runs, so folders added by later steps are removed too.
    const made: string[] = [];
    const release = async () => {
      tools?.close(toolsKey);
      await removeFolders(made);
    };
    try {
      const endpoints = onboarding ? undefined : await tools?.open(toolsKey, { engine, projectPath: project });
      const given = { ...options, ...(endpoints && { tools: endpoints }) };
      const proof = endpoints && { [tokenVariable]: endpoints.token, [addressVariable]: endpoints.url };
      const ownEnv = { ...runEnv, ...proof, ...endpoints?.env };
      const prepared = await prepareEngine(engine, { project, program, prompt: words, options: given, env: ownEnv });
      made.push(...(prepared.folders ?? []));
      const start = {
        args: engineArgs(engine, project, { ...given, ...prepared.options }),
        env: { ...ownEnv, ...prepared.env },
      };
      const hidden = engine === 'claude' ? await hideToolToken(start, made) : start;
      return { program, cwd: project, ...hidden, release, toolsKey };
    } catch (failure) {
      // On a failure the caller gets no plan and so no `release`; without this the tools would
      // stay open and the folders would lie around.
      await release();
      throw failure;
    }
  }

  // These are names of variables. Their values go into `terms`, so a changed key gives another
  // string and the old process no longer matches. Tool endpoints are left out, as they are made
  // for each process.
  const { home, keys = [] } = factsOf(engine) ?? {};
  // Everything but the conversation, which the process holds by itself.
  const terms = JSON.stringify([
    engineArgs(engine, project, { ...options, ...promptFiles, resume: undefined, session: '' }),
    env.PATH,
    // Another account, or another one who pays.
    ...[home, ...keys].map((name) => name && env[name]),
  ]);
  // A resumed conversation gets no standing instructions in its input, and a chat process gets the
  // bare words.
  return {
    prompt,
    resumed: resume,
    input: inChat ? words : turnInput(engine, words, resume ? undefined : options.system),
    inChat,
    terms,
    spawn,
  };
}

interface OwnTurn {
  project: string;
  prompt: string;
  input: string;
  env: NodeJS.ProcessEnv;
}

/** An agent that the person has added reads everything on its input, and knows no conversation. */
function planOwnTurn({ command, args }: CustomEngine, { env, input, project, prompt }: OwnTurn): TurnPlan {
  const spawn = async (): Promise<SpawnPlan> => ({
    program: command,
    args,
    cwd: project,
    env,
    release: async () => {},
  });
  return { prompt, input, inChat: false, terms: '', spawn };
}
