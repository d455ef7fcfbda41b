import { offerOf } from '@vantora/agent-runtime/tools/offer.ts';
import { createRunRights, toolNameFor } from '@vantora/agent-runtime/tools/runRights.ts';
import type { Tool } from '@vantora/agent-runtime/tools/tool.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../start/host.ts';
import { buildConnectHandlers } from './outside/connectHandlers.ts';
import { createEndpointKey } from './outside/endpointKey.ts';
import { installOutsideRoute, type OutsideState } from './outside/outsideRoute.ts';
import { buildOutsideTools } from './outside/outsideTools.ts';
import { createPluginWarnings } from './pluginWarnings.ts';
import { installRunRoutes } from './runRoutes.ts';
import { createAgentSteps } from './steps/agentSteps.ts';
import { buildRunFamilies, buildToolFamilies } from './toolFamilies.ts';
import { createToolParts } from './toolParts.ts';
import { createToolUses } from './toolUses.ts';

/** What agents and other programs get of the app, each only with its own proof. */
export function installTools(host: Host): void {
  const { handlers, server } = host;
  const parts = createToolParts(host);
  const uses = createToolUses();
  const shared = buildToolFamilies(parts);
  const families = [...shared, ...buildRunFamilies(parts)];

  const rights = createRunRights(() => server.baseUrl);
  const steps = createAgentSteps(parts);
  parts.agents.bind({
    tools: {
      open: async (key, run) => ({ ...rights.open(key, run), ...(await steps.begin(key, run.projectPath)) }),
      close(key) {
        rights.close(key);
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

  const key = createEndpointKey(host.paths.data);
  // `vantora mcp` reads it from its file.
  void host.mainWindow.opened.then(key.current).catch((failure: unknown) => noteError(failure, 'endpointKey'));
  const state: OutsideState = { lastUsedAt: null, seen: new Map() };
  const outside = buildOutsideTools(host, parts, shared);
  handlers.add(buildConnectHandlers({ host, key, state, toolCount: outside.tools.length }));

  // The routes ask for the proof themselves.
  server.admit((request) => /^\/mcp(?:\/|$)/.test(new URL(request.url).pathname));
  server.slot('tools', (routes) => {
    installRunRoutes(routes, { ...parts, rights, families, uses, warned: createPluginWarnings() });
    installOutsideRoute(routes, { key, outside, uses }, state);
  });
}
