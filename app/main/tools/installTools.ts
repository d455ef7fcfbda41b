import { offerOf } from '@vantora/agent-runtime/tools/offer.ts';
import type { Tool } from '@vantora/agent-runtime/tools/tool.ts';
import { createRunRights, toolNameFor } from '@vantora/agent-runtime/tools/runRights.ts';
import type { Host } from '../start/host.ts';
import { createPluginWarnings } from './pluginWarnings.ts';
import { installRunRoutes } from './runRoutes.ts';
import { buildToolFamilies } from './toolFamilies.ts';
import { createToolParts } from './toolParts.ts';
import { createToolUses } from './toolUses.ts';

/** What agents and other programs get of the app, each only with its own proof. */
export function installTools(host: Host): void {
  const { server } = host;
  const parts = createToolParts(host);
  const rights = createRunRights(() => server.baseUrl);
  const families = buildToolFamilies(parts);
  parts.agents.bind({
    tools: { open: async (key, run) => rights.open(key, run), close: rights.close },
    afterTurn: parts.checks.afterTurn,
    async toolNames({ engine, projectPath: project }) {
      const names = (tools: readonly Tool[]) => tools.map(({ name }) => toolNameFor(engine, name));
      const offered = names((await offerOf(families, { project })).tools);
      return { offered, known: names(families.flatMap(({ tools }) => tools)) };
    },
  });
  // The routes ask for the proof themselves.
  server.admit((request) => new URL(request.url).pathname.startsWith('/mcp/'));
  server.slot('tools', (routes) =>
    installRunRoutes(routes, { ...parts, rights, families, uses: createToolUses(), warned: createPluginWarnings() }),
  );
}
