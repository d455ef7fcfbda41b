import { createEngineList } from '@vantora/agents/checks/engineList.ts';
import { createAgentEnvironment } from '@vantora/agents/environment/agentEnvironment.ts';
import { createAgentSetup } from '@vantora/agents/setup/agentSetup.ts';
import { createEngineTerms } from '@vantora/agents/setup/engineTerms.ts';
import { createUsageLimits } from '@vantora/agents/limits/usageLimits.ts';
import { createAgentUpdates } from '@vantora/agents/setup/agentUpdates.ts';
import { createGuideCopies } from '@vantora/agents/skills/guideCopies.ts';
import { createKeptPlugins } from '@vantora/agents/skills/keptPlugins.ts';
import type { ToolNames } from '@vantora/agents/skills/markMissingTools.ts';
import { type GuidedRun, type GuideService, createRunGuides } from '@vantora/agents/skills/runGuides.ts';
import { createClaudeProgram } from '@vantora/agents/environment/claudeProgram.ts';
import { createModelLists } from '@vantora/agents/models/listModels.ts';
import { createFastAgents } from '@vantora/agents/processes/fastAgents.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { noVideoYet } from '@vantora/exports/noVideoYet.ts';
import { createIndexTouch } from '@vantora/runs/runMarks.ts';
import { type AgentRuns, type AgentRunsParts, createAgentRuns } from '@vantora/runs/agentRuns.ts';
import { createChatStore } from '@vantora/runs/chats.ts';
import type { RunHistory } from '@vantora/runs/runWindows.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { createAgentChoice } from '@vantora/agents/agentChoice.ts';
import type { RequestStep } from '@vantora/runs/prepareRequest.ts';
import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import type { Host } from '../host.ts';
import { createAgentCommands } from './agentCommands.ts';
import { type OwnAgentAccount, createOwnAgent } from './ownAgent.ts';
import type { ConfirmPaidSend } from './paidSends.ts';

/** What the runs need of other concerns. Each is bound by its owner while installing. */
interface AgentNeighbours {
  history: RunHistory;
  /** Refuses a folder that is none of the person's projects. */
  checkProject: (project: Folder) => Promise<void>;
  /** What keeps git from running anything that came with a project. */
  gitEnvironment?: (project: Folder) => Promise<NodeJS.ProcessEnv>;
  /** What the `vantora` command shares with the app. */
  commandEnv?: () => Record<string, string>;
  account?: OwnAgentAccount;
  confirmPaidSend?: ConfirmPaidSend;
  ready?: AgentRunsParts['ready'];
  askFullAccess?: AgentRunsParts['askFullAccess'];
  holderOf?: AgentRunsParts['holderOf'];
  hearWrites?: AgentRunsParts['hearWrites'];
  /** The app's tools; `jobOfTools` tells whom a key stands for at the moment. */
  tools: AgentRunsParts['tools'];
  afterTurn?: AgentRunsParts['afterTurn'];
  /** Traces and figures of turns. */
  watch?: AgentRunsParts['watch'];
  contextFor?: AgentRunsParts['contextFor'];
  secrets?: AgentRunsParts['secrets'];
  /** The person's side of the trial of films that are remade after others. */
  reverseVariant?: () => string | undefined;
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
    tools: undefined,
  };
  const folder = join(paths.data, 'agents');
  const claude = createClaudeProgram(join(folder, 'claude-program.json'), homedir());
  const environment = createAgentEnvironment({ env, optOutFile: join(folder, 'opt-outs.json'), claude: claude.chosen });
  const commands = createAgentCommands(join(paths.data, 'tools'), environment, () => neighbours.commandEnv?.() ?? {});
  const choice = createAgentChoice(join(paths.data, 'agents.json'));
  const sealer = createSealer({ folder: paths.data, service: `Vantora ${paths.data}` });
  const terms = createEngineTerms({ folder, sealer });
  /** With its account, and whoever pays. */
  const envOf = async (engine: string) => terms.apply(engine, await environment.get());
  const plugins = createKeptPlugins({
    folder: join(paths.data, 'plugins'),
    jobs: () => runs.table.all(),
    ownNames: () => guides.ownNames({ builtIn: false }),
    onKept(id) {
      const job = Object.assign(runs.table.find(id)!, { pluginKept: true });
      runs.table.keep(job);
      runs.table.publish(job);
    },
  });
  const copies = createGuideCopies({ source: join(paths.resources, 'skills'), target: join(paths.data, 'guides') });
  const guides: GuideService = createRunGuides({
    kept: plugins,
    copies,
    env: async (engine) => terms.accounts.apply(engine, await environment.get()),
    toolNames: async (run) => neighbours.toolNames?.(run),
    reverseVariant: () => neighbours.reverseVariant?.(),
  });
  const ownAgent = createOwnAgent({
    paths,
    env,
    vantora: commands.vantora,
    renamed: copies.renamed,
    account: () => neighbours.account,
  });
  const ownEngines = async () => (await choice.read()).own;
  const engines = createEngineList({
    environment,
    ownEngines,
    terms,
    isRefused: claude.isRefused,
    bundled: ownAgent.listed,
  });
  const models = createModelLists(folder, envOf, (engine) => emit('agent:listChanged', engine));
  const limits = createUsageLimits();
  const indexTouch = createIndexTouch();
  const updates = createAgentUpdates({
    environment,
    engines,
    useNativeClaude: claude.useNative,
    async beforeUpdate(engine) {
      models.forget();
      if (engine === 'claude') await Promise.all([runs.chats.renew(), fast.endIdle()]);
    },
  });
  const fast = createFastAgents({ env: () => envOf('claude'), use: updates.use });
  /** By what names the folder wherever it is moved. */
  const answersFile = async (project: Folder) =>
    join(folder, 'answers', `${contentHash((await folderIdentity(project)) ?? project).slice(0, 32)}.jsonl`);
  const runs: AgentRuns = createAgentRuns({
    answersFile,
    updates,
    guides,
    harness: ownAgent.harness,
    heard(engine, line, events) {
      limits.hear(engine, line);
      for (const event of events) indexTouch.hear(event);
    },
    async environment(engine, project) {
      const [own, git] = await Promise.all([envOf(engine).then(commands.addTo), neighbours.gitEnvironment?.(project)]);
      return { ...own, ...git, VNA_RUN_ANSWERS: await answersFile(project) };
    },
    access: async () => (await choice.read()).access,
    async askFullAccess(agent) {
      const isGiven = (await neighbours.askFullAccess?.(agent)) ?? false;
      if (isGiven) await choice.change((before) => ({ ...before, access: 'full' }));
      return isGiven;
    },
    ready: async (job) => neighbours.ready?.(job),
    holderOf: async (project) => neighbours.holderOf?.(project),
    hearWrites: (job) => neighbours.hearWrites?.(job) ?? (async () => {}),
    isBlank: noVideoYet,
    history: { begin: (project) => neighbours.history.begin(project) },
    computer: choice.computer,
    secrets: (job) => neighbours.secrets?.(job) ?? [],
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
    models,
    commands,
    fast,
    prefetchAfter: ownAgent.prefetchAfter,
    /** For reports of a film that does not load. */
    indexTouch: indexTouch.read,
    setup: createAgentSetup({
      environment,
      account: terms.accounts.apply,
      refuse: claude.refuse,
      versionOf: async (engine) => (await engines.row(engine))?.version,
      env: paths.packaged ? {} : env,
      tellConfirmed: (step) => emit('agent:setup-confirmed', { step }),
      tellSlow: (step, slow) => emit('agent:setup-slow', { step, slow }),
    }),
    chatStore: createChatStore(),
    /** Each owner adds its own while installing. */
    requestSteps: [] as RequestStep[],
    checkProject: (project: Folder) => neighbours.checkProject(project),
    confirmPaidSend: async (...send: Parameters<ConfirmPaidSend>) => neighbours.confirmPaidSend?.(...send),
    payer: () => neighbours.account?.payer(),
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
