import { offerOf } from '@vantora/agent-runtime/tools/offer.ts';
import { createRunRights } from '@vantora/agent-runtime/tools/runRights.ts';
import { agentsOf } from '../agents/agentService.ts';
import type { Host } from '../start/host.ts';
import { installRunRoutes } from './runRoutes.ts';
import { buildToolFamilies } from './toolFamilies.ts';

/** What agents and other programs get of the app, each only with its own proof. */
export function installTools(host: Host): void {
  const { server } = host;
  const agents = agentsOf(host);
  const rights = createRunRights(() => server.baseUrl);
  const families = buildToolFamilies(host);
  agents.bind({ tools: { open: async (key, run) => rights.open(key, run), close: rights.close } });
  const known = families.flatMap(({ tools }) => tools.map(({ name }) => name));
  agents.bind({
    async toolNames({ projectPath: project }) {
      const { tools } = await offerOf(families, { project });
      return { offered: tools.map(({ name }) => name), known };
    },
  });
  // The routes ask for the proof themselves.
  server.admit((request) => new URL(request.url).pathname.startsWith('/mcp/'));
  server.slot('tools', (routes) => installRunRoutes(routes, { agents, rights, families }));
}
