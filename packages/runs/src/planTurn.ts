import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { engineArgs, takesTurns } from '@vantora/agents/commandLines/engineArgs.ts';
import { usesAppServer } from '@vantora/agents/commandLines/codex.ts';
import type { RunEndpoints, RunOptions } from '@vantora/agents/commandLines/runOptions.ts';
import type { EngineId } from '@vantora/agents/engineFacts.data.ts';
import { factsOf, programOf } from '@vantora/agents/engines.ts';
import type { Harness } from '@vantora/agents/harness/modProfile.ts';
import { planSpawn } from '@vantora/agents/launch/planSpawn.ts';
import type { KnownProgram } from '@vantora/agents/launch/programFeatures.ts';
import type { SpawnPlan } from '@vantora/agents/processes/spawnPlan.ts';
import type { RunGuides } from '@vantora/agents/skills/runGuides.ts';
import { turnInput } from '@vantora/agents/turnInput.ts';
import { onboardingPreamble } from '@vantora/agents/guidance/coreGuide.data.ts';
import { coreGuideText } from '@vantora/agents/guidance/coreGuide.ts';
import { randomUUID } from 'node:crypto';

import { toolNameFor } from './runRights.ts';
import type { JobRecord } from './jobRecord.ts';
import { runFolders } from './runFolders.ts';
import type { PlannedStart } from './turnWatch.ts';

export interface TurnFacts {
  env: NodeJS.ProcessEnv;
  access: 'auto' | 'full';
  prompt: string;
  resume?: string;
  signal: AbortSignal;
  tools?: RunTools;
  guides?: RunGuides;
  features?: KnownProgram;
  harness?: Harness;
  agyAcceptEdits?: boolean;
}

/** The app's own tools. Each agent process gets a right to them that ends with it. */
export interface RunTools {
  /** `key` stands for the process; nothing: it gets no tools. */
  open: (key: string, run: Pick<JobRecord, 'engine' | 'projectPath'>) => Promise<RunEndpoints | undefined>;
  close: (key: string) => void;
}

export interface TurnPlan {
  prompt: string;
  resumed?: string;
  /** A digest of the standing instructions. */
  rules?: string;
  /** Served by the project's chat process. */
  inChat: boolean;
  /** Codex as a server has a form of its own. */
  asServer?: boolean;
  /** Equal for turns that one process can serve. */
  terms: string;
  planned: Pick<PlannedStart, 'bin' | 'args' | 'system'>;
  /** Makes the private files; they go with the process. */
  spawn: () => Promise<SpawnPlan>;
}

type PlannedJob = Pick<JobRecord, 'engine' | 'projectPath' | 'own'> & Partial<JobRecord>;

function optionsOf(job: PlannedJob, { access, agyAcceptEdits, features, guides, resume }: TurnFacts): RunOptions {
  const { abilities, effort, engine, fast, model } = job;
  const folders = runFolders(job.projectPath, job.attachments, access);
  if (job.movedFrom) folders.readDirs.push(job.projectPath);
  const shared = { ...features, ...folders, access, session: resume ?? randomUUID(), model, effort, fast, resume };
  if (job.kind === 'onboarding') return { ...shared, mode: 'onboarding', editPaths: job.own.request.editPaths };
  const { offAgents, offPlugins, offSkills, pickedSkills, plugins = [] } = guides ?? {};
  return {
    ...shared,
    readDirs: [...folders.readDirs, ...plugins],
    readOnlyDirs: [...folders.readOnlyDirs, ...plugins],
    asks: !job.own.request.apart,
    system: coreGuideText(engine, guides),
    ...{ pluginDirs: plugins, pickedSkills, offSkills, offPlugins, offAgents },
    ...{ abilities, agyAcceptEdits, agyApproved: job.own.request.approved },
  };
}

/** A process has these as they were at its start: proxies, certificates and addresses change while the app runs. */
const startTerms = /^(?:PATH|GIT_DIR)$|_PROXY$|_BASE_URL$|^NODE_EXTRA_CA_CERTS$|^SSL_CERT_/i;

/** How a job's next turn is started. */
export function planTurn(job: PlannedJob, facts: TurnFacts): TurnPlan {
  // An agent that has gone on in another project finds its conversation only from where that began.
  const { projectPath, movedFrom: project = projectPath } = job;
  const own = job.own.request.program;
  const engine = job.engine as EngineId;
  const { guides, harness, resume, signal, tools } = facts;
  const options = optionsOf(job, facts);
  const { mode, system } = options;
  // Texts of the app name its tools so, since engines spell them in different ways.
  const named = facts.prompt.replaceAll(/\{\{tool:([\w.]+)\}\}/g, (_, name: string) => toolNameFor(engine, name));
  const prompt = mode === 'onboarding' ? `${onboardingPreamble} ${named}` : named;
  const env = { ...facts.env, ...guides?.env, VANTORA_DESKTOP_PROJECT: projectPath, PWD: project };
  if (own) {
    // An agent that the person has added reads everything on its input, and knows no conversation.
    const { args, command: program } = own;
    const spawn = async () => ({
      program,
      args,
      cwd: project,
      env,
      input: turnInput('', prompt, system),
      release: async () => {},
    });
    return { prompt: named, inChat: false, terms: '', planned: { bin: program, args }, spawn };
  }
  const rules = contentHash(system ?? '').slice(0, 16);
  const rulesHeld = resume !== undefined && job.rules === rules;
  const program = programOf(engine, env);
  const planned = { ...options, promptFile: 'prompt', agentFile: 'agent' };
  const args = engineArgs(engine, project, planned);

  async function spawn(): Promise<SpawnPlan> {
    const toolsKey = randomUUID();
    try {
      const endpoints = mode ? undefined : await tools?.open(toolsKey, { engine, projectPath: project });
      const launch = {
        engine,
        project,
        program,
        prompt,
        options: { ...options, rulesHeld, tools: endpoints },
        env,
        signal,
      };
      const plan = await planSpawn(launch, harness);
      const release = () => {
        tools?.close(toolsKey);
        return plan.release();
      };
      return { ...plan, release, ...(endpoints && { toolsKey, computerOff: endpoints.computerOff }) };
    } catch (failure) {
      tools?.close(toolsKey);
      throw failure;
    }
  }

  const { home, keys = [], staysForChats = false, worksAsServer = false } = factsOf(engine) ?? {};
  // Everything but the conversation, which the process holds by itself.
  const terms = JSON.stringify([
    engineArgs(engine, project, { ...planned, resume: undefined, session: '' }),
    facts.features?.stamp,
    harness?.profileOn() && [options.abilities, guides?.features],
    // Another account, another key or another way to the service also needs a new process.
    ...[home, ...keys].map((name) => name && facts.env[name]),
    ...Object.entries(facts.env).filter(([name]) => startTerms.test(name)),
  ]);
  return {
    prompt: named,
    resumed: resume,
    rules,
    inChat: staysForChats && takesTurns(args),
    asServer: worksAsServer && usesAppServer(options),
    terms,
    planned: { bin: program, args, system },
    spawn,
  };
}
