import { createEngineList } from '@vantora/agents/checks/engineList.ts';
import { createAgentEnvironment } from '@vantora/agents/environment/agentEnvironment.ts';
import { createAgentSetup } from '@vantora/agents/setup/agentSetup.ts';
import { createEngineTerms } from '@vantora/agents/setup/engineTerms.ts';
import { createUsageLimits } from '@vantora/agents/limits/usageLimits.ts';
import { createAgentUpdates } from '@vantora/agents/setup/agentUpdates.ts';
import { createGuideCopies } from '@vantora/agents/skills/guideCopies.ts';
import { createKeptPlugins } from '@vantora/agents/skills/keptPlugins.ts';
import { type GuideService, createRunGuides } from '@vantora/agents/skills/runGuides.ts';
import { createClaudeProgram } from '@vantora/agents/environment/claudeProgram.ts';
import { createModelLists } from '@vantora/agents/models/listModels.ts';
import { createFastAgents } from '@vantora/agents/processes/fastAgents.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { noVideoYet } from '@vantora/exports/noVideoYet.ts';
import { createIndexTouch } from '@vantora/runs/runMarks.ts';
import { type AgentRuns, createAgentRuns } from '@vantora/runs/agentRuns.ts';
import type { NewJob } from '@vantora/runs/jobTable.ts';
import { prepareRequest } from '@vantora/runs/prepareRequest.ts';
import { createChatStore } from '@vantora/runs/chats.ts';
import { withDefaultMotionBlur } from '@vantora/runs/motionBlur/motionBlurDefault.ts';
import { hearRunWrites } from '@vantora/runs/runWrites.ts';
import { isListed, listFiles } from '@vantora/studio-server/files/projectFiles.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { createAgentChoice } from '@vantora/agents/agentChoice.ts';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { createRunHistory } from '../history/runHistory.ts';
import { gitTrustOf } from '../projects/gitTrustOf.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { cliEnvironment } from '../vantoraCli.ts';
import { createAgentCommands } from './agentCommands.ts';
import { createAskPerson } from './askPerson.ts';
import { createFreshPresses } from './freshPresses.ts';
import { createOwnAgent } from './ownAgent.ts';
import { guardPaidSends } from './paidSends.ts';
import { findHolder } from './projectHolder.ts';

type ServiceHost = Pick<Host, 'emit' | 'joints' | 'log' | 'mainWindow' | 'paths' | 'quit' | 'server' | 'shell'>;

function createAgentService(host: ServiceHost, env: NodeJS.ProcessEnv) {
  const { emit, joints, mainWindow, paths, quit } = host;
  const { histories, received } = studioOf(host);
  const projects = projectsOf(host);
  const ask = createAskPerson(host);
  const presses = createFreshPresses();
  mainWindow.onInput(presses.hear);
  mainWindow.onPageGone(presses.forget);
  const payer = () => joints.ask('account')?.payer();
  const folder = join(paths.data, 'agents');
  const claude = createClaudeProgram(join(folder, 'claude-program.json'), homedir());
  const environment = createAgentEnvironment({ env, optOutFile: join(folder, 'opt-outs.json'), claude: claude.chosen });
  const commands = createAgentCommands(join(paths.data, 'tools'), environment, () => cliEnvironment(host));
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
    toolNames: async (run) => joints.ask('toolNames')?.(run),
    reverseVariant: () => joints.ask('reverseVariant')?.(),
  });
  const ownAgent = createOwnAgent({
    paths,
    env,
    vantora: commands.vantora,
    renamed: copies.renamed,
    account: () => joints.ask('account')?.ownAgent,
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
      const [own, git] = await Promise.all([envOf(engine).then(commands.addTo), gitTrustOf(host).environment(project)]);
      return { ...own, ...git, VNA_RUN_ANSWERS: await answersFile(project) };
    },
    access: async () => (await choice.read()).access,
    async askFullAccess(agent) {
      const isGiven = await ask({
        kind: 'warning',
        message: 'Give agents full access?',
        detail: `${agent} cannot ask before it acts. With full access every agent may change any file and run any command on this computer. You can take it back in Settings.`,
        yes: 'Give Full Access',
      });
      if (isGiven) await choice.change((before) => ({ ...before, access: 'full' }));
      return isGiven;
    },
    async ready() {
      if (quit.begun) throw new Refusal('The app quit before this run started.');
    },
    async holderOf(project) {
      const holder = await findHolder(histories, project);
      return holder && { name: holder.name, closable: holder.closable };
    },
    hearWrites: (job) =>
      hearRunWrites(job, {
        watch: projects.watches.watch,
        isPersonWrite: histories.isPersonWrite,
        filesOf: async (project) => (await listFiles(project, isListed)).map(({ path }) => path),
        publish: runs.table.publishSoon,
      }),
    isBlank: noVideoYet,
    history: withDefaultMotionBlur(createRunHistory(histories), histories.isPersonWrite),
    computer: choice.computer,
    secrets: (job) => joints.ask('secretsOfRun')?.(job) ?? [],
    afterTurn: async (job) => joints.ask('checkTurn')?.(job),
    contextFor: async (job) => (await joints.ask('promptContext')?.(job)) ?? [],
    checkFolders: async (job) => joints.ask('checkFolders')?.(job),
    watch: async (job, start) => joints.ask('watchTurn')?.(job, start),
    tools: {
      open: async (key, run) => joints.ask('agentTools')?.open(key, run),
      close: (key) => joints.ask('agentTools')?.close(key),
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
    /** Refuses a folder that is none of the person's projects. */
    async checkProject(project: Folder): Promise<void> {
      await projects.open.check(project);
    },
    ask,
    confirmPaidSend: guardPaidSends({
      ask,
      payer,
      takePress: (windowId) => windowId === mainWindow.current?.id && presses.take(),
      isReceived: async (project) => (await received.roots(project)).received,
    }),
    payer,
    /** A new request with what other concerns know of it. */
    prepare: (asked: NewJob) => prepareRequest(asked, joints.listeners('request'), payer),
  };
}

export type AgentService = ReturnType<typeof createAgentService>;

const services = new WeakMap<Host['paths'], AgentService>();

/** One for each copy of the app, made when first asked for: concerns install in an order of their own. */
export function agentsOf(host: ServiceHost, env = process.env): AgentService {
  const service = services.get(host.paths) ?? createAgentService(host, env);
  services.set(host.paths, service);
  return service;
}
