/*
 * Builds the parts that running agents needs and ties them together: environment, commands,
 * choice, terms, engines, models, guides, updates and setup. Most of the work lies in those parts;
 * here it is settled what each is given and whom it tells. Several parts need one another, so some
 * are passed as arrow functions that look up a later constant when called. Other areas of the app
 * are reached through `joints`, whose answers may be missing.
 */
import { createEngineList } from '@vantora/agents/checks/engineList.ts';
import { factsOf } from '@vantora/agents/engines.ts';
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
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { createSealer } from '@vantora/system/secrets/sealer.ts';
import { createAgentChoice } from '@vantora/agents/agentChoice.ts';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { vodiOf } from '../flags/vodi.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { cliEnvironment } from '../vantoraCli.ts';
import { createAgentCommands } from './agentCommands.ts';
import { createAskPerson } from './askPerson.ts';
import { createFreshPresses } from './freshPresses.ts';
import { createOwnAgent } from './ownAgent.ts';
import { guardPaidSends } from './paidSends.ts';

/**
 * The parts of the host that the service uses, so it can be made with less than a whole `Host`.
 */
type ServiceHost = Pick<Host, 'emit' | 'joints' | 'log' | 'mainWindow' | 'paths' | 'server' | 'shell'>;

function createAgentService(host: ServiceHost, env = process.env) {
  const { emit, joints, mainWindow, paths } = host;
  const { received, shown } = studioOf(host);
  const projects = projectsOf(host);
  const ask = createAskPerson(host);
  const presses = createFreshPresses();
  // Presses are collected from the start, since a paid send asks afterwards whether there was one.
  // They are forgotten when the page goes.
  mainWindow.onInput(presses.hear);
  mainWindow.onPageGone(presses.forget);
  const payer = () => joints.ask('account')?.payer();
  const folder = join(paths.data, 'agents');
  const claude = createClaudeProgram(join(folder, 'claude-program.json'), homedir());
  const environment = createAgentEnvironment({ env, optOutFile: join(folder, 'opt-outs.json'), claude: claude.chosen });
  const commands = createAgentCommands(join(paths.data, 'tools'), environment, () => cliEnvironment(host));
  const choice = createAgentChoice(join(paths.data, 'agents.json'));
  // The data folder is part of the name, so copies of the app with different folders use different
  // names.
  const sealer = createSealer({ folder: paths.data, service: `Vantora ${paths.data}` });
  const terms = createEngineTerms({ folder, sealer });
  /** What an agent is started with: the person's environment, the account in use, and the key of whoever pays. */
  const envOf = async (engine: string) => terms.apply(engine, await environment.get());
  const plugins = createKeptPlugins({
    folder: join(paths.data, 'plugins'),
    // Before anyone provides `jobs` there are simply none.
    jobs: () => joints.ask('jobs')?.all() ?? [],
    // `guides` is declared below and needs `plugins` itself. The arrow breaks this circle, as long
    // as it is not called before `guides` exists.
    ownNames: () => guides.ownNames({ builtIn: false }),
    // Needs the `jobs` joint and a job with this id; without either it throws. The job is changed
    // in place, then kept, and only then published, so listeners are not told of something not yet
    // handed over for keeping.
    onKept(id) {
      const jobs = joints.ask('jobs')!;
      const job = Object.assign(jobs.find(id)!, { pluginKept: true });
      jobs.keep(job);
      jobs.publish(job);
    },
  });
  const copies = createGuideCopies({ source: join(paths.resources, 'skills'), target: join(paths.data, 'guides') });
  const guides: GuideService = createRunGuides({
    kept: plugins,
    copies,
    // Applies only `terms.accounts`, where `envOf` goes through `terms.apply`.
    env: async (engine) => terms.accounts.apply(engine, await environment.get()),
    toolNames: async (run) => joints.ask('toolNames')?.(run),
    reverseVariant: () => joints.ask('reverseVariant')?.(),
  });
  const ownAgent = createOwnAgent({
    paths,
    env,
    vantora: commands.vantora,
    renamed: copies.renamed,
    account: () => joints.ask('account'),
    vodi: vodiOf(host),
  });
  // Read at each call, so the list is not tied to what was stored at launch.
  const ownEngines = async () => (await choice.read()).own;
  const engines = createEngineList({
    environment,
    ownEngines,
    terms,
    isRefused: claude.isRefused,
    hasOwnAgent: ownAgent.isListed,
    // Asked when needed, not once at launch.
    ownAgentLeads: () => vodiOf(host).isStaff(),
  });
  const models = createModelLists(folder, envOf, (engine) => emit('agent:listChanged', engine));
  const limits = createUsageLimits();
  const updates = createAgentUpdates({
    environment,
    engines,
    useNativeClaude: claude.useNative,
    onUpdated: models.forget,
    // Gives others the chance to let go of an engine before its update. All listeners are called
    // at once and all are awaited, and a failure of one makes this fail. Idle fast agents are
    // ended only for engines whose facts say `staysForChats`; for the rest that entry is a plain
    // value, which `Promise.all` lets through.
    async beforeUpdate(engine) {
      const letGo = joints.listeners('agentUpdate').map((hear) => hear(engine));
      await Promise.all([...letGo, factsOf(engine)?.staysForChats && fast.endIdle()]);
    },
  });
  // Comes after `updates`, whose `use` it needs at once, while `beforeUpdate` reaches back to
  // `fast` only when called. The environment is fetched through `envOf` each time and is that of
  // `claude`.
  const fast = createFastAgents({ env: () => envOf('claude'), use: updates.use });
  return {
    environment,
    envOf,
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
    harness: ownAgent.harness,
    prefetchAfter: ownAgent.prefetchAfter,
    setup: createAgentSetup({
      environment,
      account: terms.accounts.applyForSignIn,
      refuse: claude.refuse,
      // An engine without a row has no version, and the answer is `undefined`.
      versionOf: async (engine) => (await engines.row(engine))?.version,
      env,
      tellConfirmed: (step) => emit('agent:setup-confirmed', { step }),
      tellSlow: (step, slow) => emit('agent:setup-slow', { step, slow }),
    }),
    /** Refuses a folder that is none of the person's projects. */
    async checkProject(project: Folder): Promise<void> {
      // Returns nothing on success; a refusal comes as the error that `check` throws.
      await projects.open.check(project);
    },
    /** Another version of a project, which the app itself has put there to be looked at. */
    isShown: shown.has,
    ask,
    confirmPaidSend: guardPaidSends({
      ask,
      payer,
      // Waits for `heard` before looking, so input still on its way can count. A request from
      // another window than the main one gets false and leaves the press unused, because `take` is
      // not reached.
      async takePress(windowId) {
        await mainWindow.heard();
        return windowId === mainWindow.current?.id && presses.take();
      },
      isReceived: received.hearsOthers,
    }),
    payer,
  };
}

export type AgentService = ReturnType<typeof createAgentService>;

/**
 * The service holds state such as heard presses, limits and fast agents. Two services in one app
 * would each know only a part of it, so callers get theirs here and not from `createAgentService`.
 */
export const agentsOf = oncePerApp(createAgentService);
