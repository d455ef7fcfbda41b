import { secretsOf } from '@vantora/runs/trace/secrets.ts';
import { addAgyEntry } from '@vantora/tools/connect/agyEntry.ts';
import { offerOf } from '@vantora/tools/offer.ts';
import { createRunRights, toolNameFor } from '@vantora/runs/runRights.ts';
import type { Tool } from '@vantora/tools/tool.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createEndpointKey } from '@vantora/tools/outside/endpointKey.ts';
import { createPluginWarnings } from '@vantora/tools/pluginWarnings.ts';
import { createToolUses } from '@vantora/tools/toolUses.ts';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { runRecordsOf } from '../runs/runRecords.ts';
import type { Host } from '../host.ts';
import { installRequestFrames } from './frames/installRequestFrames.ts';
import { installRepos } from './installRepos.ts';
import { launcherPath, writeLauncher } from './launcher.ts';
import { createConnections } from './outside/connectHandlers.ts';
import { installOutsideRoute, type OutsideState } from './outside/outsideRoute.ts';
import { buildOutsideTools } from './outside/outsideTools.ts';
import { installRunRoutes } from './runRoutes.ts';
import { createAgentSteps } from './steps/agentSteps.ts';
import { buildRunFamilies, buildToolFamilies } from './toolFamilies.ts';
import { createToolParts } from './toolParts.ts';

/** What agents and other programs get of the app, each only with its own proof. */
export function installTools(host: Host): void {
  const { handlers, server } = host;
  const parts = createToolParts(host);
  const { neighbours } = parts;
  const { envOf, secrets, telemetry } = runRecordsOf(host);
  const uses = createToolUses(telemetry.noteRefused);
  const shared = buildToolFamilies(parts);
  const families = [...shared, ...buildRunFamilies(parts)];

  const rights = createRunRights(() => server.baseUrl);
  const steps = createAgentSteps(host, parts);
  async function tellAntigravity() {
    const file = join((await envOf('agy')).HOME ?? homedir(), '.gemini', 'config', 'mcp_config.json');
    const marker = join(host.paths.data, 'agy-mcp-entry.json');
    await addAgyEntry({
      file,
      marker,
      command: launcherPath(host.paths),
      withComputer: neighbours.usesComputer ?? false,
    });
  }
  parts.agents.bind({
    tools: {
      async open(key, run) {
        if (run.engine === 'agy')
          await tellAntigravity().catch((failure: unknown) => noteError(failure, 'agyMcpEntry'));
        const endpoints = rights.open(key, run);
        const { env = {} } = await steps.begin(key, run.projectPath);
        secrets.holdTokens(key, [endpoints.token, ...secretsOf(env)]);
        return { ...endpoints, env: { ...endpoints.env, ...env } };
      },
      close(key) {
        rights.close(key);
        secrets.dropTokens(key);
        steps.end(key);
      },
    },
    afterTurn: parts.checks.afterTurn,
    async toolNames({ engine, projectPath: project }) {
      const names = (tools: readonly Tool[]) => tools.map(({ name }) => toolNameFor(engine, name));
      const offered = names((await offerOf(families, { project })).tools);
      return { offered, known: names(families.flatMap(({ tools }) => tools)) };
    },
  });

  void writeLauncher(host.paths).catch((failure: unknown) => noteError(failure, 'launcher'));
  const key = createEndpointKey(host.paths.data);
  const state: OutsideState = { lastUsedAt: null, seen: new Map() };
  const outside = buildOutsideTools(host, parts, shared);
  const connections = createConnections({ host, key, state, toolCount: outside.tools.length });
  handlers.add(connections.handlers);
  void host.mainWindow.opened.then(connections.atLaunch).catch((failure: unknown) => noteError(failure, 'endpointKey'));

  const warned = createPluginWarnings(() => neighbours.mayTellWords());
  const onClient = (name: string) => void state.seen.set(name, Date.now());
  handlers.add(parts.suggestions.handlers);
  installRequestFrames(host, parts);
  installRepos(host);

  // The routes ask for the proof themselves.
  server.admit((request) => /^\/mcp(?:\/|$)/.test(new URL(request.url).pathname));
  server.slot('tools', (routes) => {
    installRunRoutes(routes, { ...parts, rights, families, uses, warned, onClient });
    installOutsideRoute(routes, { account: () => parts.studio.neighbours.account, key, outside, uses }, state);
  });
}
