/*
 * Puts the tool side of the app together. Tool families and parts are built first, then offered to
 * the rest of the app through `joints`, to pages through `handlers`, and over HTTP through the
 * server's 'tools' slot. A run gets its endpoints, tokens and environment from `open` of
 * 'agentTools', and `close` gives them up under the same key. `state` is shared: `onClient` writes
 * to it, and both the connections and the outside route are given it.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import { secretsOf } from '@vantora/runs/trace/secrets.ts';
import { addAgyEntry } from '@vantora/tools/connect/agyEntry.ts';
import { prepareMoments } from '@vantora/tools/library/momentFolders.ts';
import { prepareInspirations } from '@vantora/tools/library/savedInspirations.ts';
import { offerOf } from '@vantora/tools/offer.ts';
import { createRunRights, toolNameFor } from '@vantora/runs/runRights.ts';
import type { Tool } from '@vantora/tools/tool.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createEndpointKey } from '@vantora/tools/outside/endpointKey.ts';
import { createPluginWarnings } from '@vantora/tools/pluginWarnings.ts';
import { createToolUses } from '@vantora/tools/toolUses.ts';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../host.ts';
import { modelGateway } from '../making/modelGateway.ts';
import { installRequestFrames } from './installRequestFrames.ts';
import { installRepos } from './installRepos.ts';
import { launcherPath, writeLauncher } from './launcher.ts';
import { buildMomentHandlers, createMomentLibrary } from './momentHandlers.ts';
import { momentBundlesOf } from './momentBundles.ts';
import { createConnections } from './outside/connectHandlers.ts';
import { installOutsideRoute, type OutsideState } from './outside/outsideRoute.ts';
import { buildOutsideTools } from './outside/outsideTools.ts';
import { createPromptContext } from './promptContext.ts';
import { installRunRoutes } from './runRoutes.ts';
import { createAgentSteps } from './agentSteps.ts';
import { createRunGateway } from './runGateway.ts';
import { buildRunFamilies, buildToolFamilies } from './toolFamilies.ts';
import { buildTabEditHandlers } from './tabEditHandlers.ts';
import { createToolParts } from './toolParts.ts';

/** What agents and other programs get of the app, each only with its own proof. */
export function installTools(host: Host): void {
  const { handlers, joints, server } = host;
  const parts = createToolParts(host);
  const { envOf } = agentsOf(host);
  const { secrets, telemetry } = parts.runs.records;
  const uses = createToolUses(telemetry.noteRefused);
  const shared = buildToolFamilies(parts);
  // The run families are added for runs alone: `outside` below is built from `shared`, without
  // them.
  const families = [...shared, ...buildRunFamilies(parts)];

  // Passed as a function, so the address is read when it is needed and not fixed while installing.
  const rights = createRunRights(() => server.baseUrl);
  const steps = createAgentSteps(host, parts);
  const runGateway = createRunGateway(host, parts);
  async function tellAntigravity() {
    // The home in the engine's own environment goes before that of this process. With `HOME` set
    // to /h the file is /h/.gemini/config/mcp_config.json.
    const file = join((await envOf('agy')).HOME ?? homedir(), '.gemini', 'config', 'mcp_config.json');
    const marker = join(host.paths.data, 'agy-mcp-entry.json');
    await addAgyEntry({
      file,
      marker,
      command: launcherPath(host.paths),
      withComputer: joints.ask('computerUse') !== undefined,
    });
  }
  joints.provide('agentTools', {
    // All four services are opened with the run's key, the one that `close` later uses, so a
    // caller must keep to one key for each run.
    async open(key, run) {
      // Awaited, so that the entry has been tried before the run gets its environment. A failure
      // is noted and the run opens without it.
      if (factsOf(run.engine)?.keepsToolEntry)
        await tellAntigravity().catch((failure: unknown) => noteError(failure, 'agyMcpEntry'));
      const endpoints = rights.open(key, run);
      const { env: ofSteps } = await steps.begin(key, run.projectPath);
      const { env: ofGateway, model } = await runGateway.open(key, run);
      // Later spreads win. A variable set by both the steps and the gateway gets the gateway's
      // value, and in the returned `env` either of them replaces one of the same name from the
      // endpoints.
      const env = { ...ofSteps, ...ofGateway };
      // The tokens are registered before the caller receives them. The model's token is there only
      // if the gateway gave a model.
      secrets.holdTokens(key, [endpoints.token, ...(model ? [model.token] : []), ...secretsOf(env)]);
      return { ...endpoints, env: { ...endpoints.env, ...env }, ...(model && { model }) };
    },
    close(key) {
      rights.close(key);
      secrets.dropTokens(key);
      steps.end(key);
      runGateway.close(key);
    },
  });
  joints.provide('checkTurn', parts.checks.afterTurn);
  joints.provide('toolNames', async ({ engine, projectPath: project }) => {
    const names = (tools: readonly Tool[]) => tools.map(({ name }) => toolNameFor(engine, name));
    const { tools, unsure } = await offerOf(families, { project });
    // `offered` also takes in the tools about which `offerOf` is unsure, while `known` names all
    // tools of the families, whether this project gets them or not.
    return { offered: names([...tools, ...unsure]), known: names(families.flatMap((family) => family.tools)) };
  });
  joints.provide('promptContext', createPromptContext(host));
  // Asked for at each use, because the answer depends on the account: it can be undefined now and
  // there after a sign-in.
  const momentBundles = () => momentBundlesOf(host);
  joints.hear('request', (request) => prepareMoments(request, momentBundles()));
  joints.hear('request', (request) => prepareInspirations(request, join(host.paths.data, 'inspirations')));

  void writeLauncher(host.paths).catch((failure: unknown) => noteError(failure, 'launcher'));
  const key = createEndpointKey(host.paths.data);
  const state: OutsideState = { lastUsedAt: null, seen: new Map() };
  const outside = buildOutsideTools(host, parts, shared);
  const connections = createConnections({ host, key, state, tools: outside.tools });
  handlers.add(connections.handlers);
  // Waits for the main window to open, without holding up the rest of the install.
  void host.mainWindow.opened.then(connections.atLaunch).catch((failure: unknown) => noteError(failure, 'endpointKey'));

  // As long as nobody provides 'mayTellWords', the answer is no.
  const warned = createPluginWarnings(() => joints.ask('mayTellWords')?.() ?? false);
  // A client that calls again under the same name replaces its earlier time, so the map holds the
  // latest one.
  const onClient = (name: string) => void state.seen.set(name, Date.now());
  handlers.add(parts.suggestions.handlers);
  handlers.add(buildTabEditHandlers(host));
  const momentParts = { paths: host.paths, env: process.env, joints };
  const moments = createMomentLibrary(momentParts);
  joints.provide('momentLibrary', moments);
  handlers.add(buildMomentHandlers(momentParts, moments));
  installRequestFrames(host, parts);
  installRepos(host);

  // The routes ask for the proof themselves.
  server.admit((request) => /^\/mcp(?:\/|$)/.test(new URL(request.url).pathname));
  server.slot('tools', (routes) => {
    const gateway = () => modelGateway(host, parts.keyCards);
    installRunRoutes(routes, { ...parts, gateway, momentBundles, rights, families, uses, warned, onClient });
    installOutsideRoute(routes, { account: () => joints.ask('account'), key, outside, uses }, state);
  });
}
