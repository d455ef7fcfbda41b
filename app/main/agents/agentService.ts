import { createEngineList } from '@vantora/agent-runtime/agents/checks/engineList.ts';
import { createAgentEnvironment } from '@vantora/agent-runtime/agents/environment/agentEnvironment.ts';
import { createAgentSetup } from '@vantora/agent-runtime/agents/setup/agentSetup.ts';
import { createEngineTerms } from '@vantora/agent-runtime/agents/setup/engineTerms.ts';
import { createUsageLimits } from '@vantora/agent-runtime/agents/limits/usageLimits.ts';
import { createAgentUpdates } from '@vantora/agent-runtime/agents/setup/agentUpdates.ts';
import { createGuideCopies } from '@vantora/agent-runtime/agents/skills/guideCopies.ts';
import { createKeptPlugins } from '@vantora/agent-runtime/agents/skills/keptPlugins.ts';
import type { ToolNames } from '@vantora/agent-runtime/agents/skills/markMissingTools.ts';
import { type GuidedRun, type GuideService, createRunGuides } from '@vantora/agent-runtime/agents/skills/runGuides.ts';
import { type AgentRunsParts, createAgentRuns } from '@vantora/agent-runtime/runs/agentRuns.ts';
import { createChatStore } from '@vantora/agent-runtime/runs/chats.ts';
import type { RunHistory } from '@vantora/agent-runtime/runs/runWindows.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { delimiter, isAbsolute, join } from 'node:path';
import type { Host } from '../start/host.ts';
import { createAgentChoice } from './agentChoice.ts';
import { writeLauncher } from './commandLauncher.ts';

/** What the runs need of other concerns. Each is bound by its owner while installing. */
interface AgentNeighbours {
  history: RunHistory;
  /** Refuses a folder that is none of the person's projects. */
  checkProject: (project: Folder) => Promise<void>;
  isForeign: ((project: Folder) => Promise<boolean>) | undefined;
  /** The app's tools; `jobOfTools` tells whom a key stands for at the moment. */
  tools: AgentRunsParts['tools'];
  afterTurn?: AgentRunsParts['afterTurn'];
  /** Traces and figures of turns. */
  watch?: AgentRunsParts['watch'];
  contextFor?: AgentRunsParts['contextFor'];
  /** Which of the app's tools a run would have; texts for agents name no others as if they were there. */
  toolNames?: (run: GuidedRun) => Promise<ToolNames>;
}

async function isFolder(project: Folder) {
  const found = isAbsolute(project) && (await stat(project).catch(() => undefined));
  if (!found || !found.isDirectory()) throw new Refusal('This project’s folder is gone. Open the project again.');
}

function createAgentService({ emit, paths }: Pick<Host, 'emit' | 'paths'>, env: NodeJS.ProcessEnv) {
  const neighbours: AgentNeighbours = {
    history: { begin: async () => ({ end: async () => null }) },
    checkProject: isFolder,
    isForeign: undefined,
    tools: undefined,
  };
  const commands = join(paths.data, 'bin');
  void writeLauncher(commands, paths.data).catch((failure: unknown) => noteError(failure, 'commandLauncher'));
  const environment = createAgentEnvironment({ env: { ...env, PATH: `${commands}${delimiter}${env.PATH ?? ''}` } });
  const choice = createAgentChoice(join(paths.data, 'agents.json'));
  const plugins = createKeptPlugins({
    folder: join(paths.data, 'plugins'),
    jobs: () => runs.table.all(),
    ownNames: () => guides.ownNames(),
  });
  const guides: GuideService = createRunGuides({
    kept: plugins,
    copies: createGuideCopies({ source: join(paths.resources, 'skills'), target: join(paths.data, 'guides') }),
    env: environment.get,
    toolNames: async (run) => neighbours.toolNames?.(run),
  });
  const sealer = createSealer({ folder: paths.data, service: `Vantora ${paths.data}` });
  const terms = createEngineTerms({ folder: join(paths.data, 'agents'), sealer });
  const engines = createEngineList(environment, async () => (await choice.read()).own, terms);
  const limits = createUsageLimits();
  const updates = createAgentUpdates({ environment, engines });
  const runs = createAgentRuns({
    updates,
    heard: limits.hear,
    environment: async (engine) => terms.apply(engine, await environment.get()),
    guides,
    access: async () => (await choice.read()).access,
    history: { begin: (project) => neighbours.history.begin(project) },
    computer: choice.computer,
    afterTurn: async (job) => neighbours.afterTurn?.(job),
    contextFor: async (job) => (await neighbours.contextFor?.(job)) ?? [],
    watch: async (job, start) => neighbours.watch?.(job, start),
    tools: {
      open: async (key, run) => neighbours.tools?.open(key, run),
      close: (key) => neighbours.tools?.close(key),
    },
  });
  return {
    ...runs,
    environment,
    choice,
    guides,
    plugins,
    engines,
    updates,
    terms,
    limits,
    setup: createAgentSetup({
      environment,
      account: terms.accounts.apply,
      env: paths.packaged ? {} : env,
      tellConfirmed: (step) => emit('agent:setup-confirmed', { step }),
      tellSlow: (step, slow) => emit('agent:setup-slow', { step, slow }),
    }),
    chatStore: createChatStore(),
    checkProject: (project: Folder) => neighbours.checkProject(project),
    bind: (parts: Partial<AgentNeighbours>) => void Object.assign(neighbours, parts),
  };
}

export type AgentService = ReturnType<typeof createAgentService>;

const services = new WeakMap<Host['paths'], AgentService>();

/** One for each copy of the app, made when first asked for: concerns install in an order of their own. */
export function agentsOf(host: Pick<Host, 'emit' | 'paths'>, env = process.env): AgentService {
  const service = services.get(host.paths) ?? createAgentService(host, env);
  services.set(host.paths, service);
  return service;
}
