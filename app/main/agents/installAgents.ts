import { createOutsideSessions } from '@vantora/agent-runtime/runs/sessions/outsideSessions.ts';
import { sessionFoldersOf } from '@vantora/agent-runtime/runs/sessions/sessionFiles.ts';
import { dirname } from 'node:path';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { projectsOf } from '../projects/projectService.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../start/host.ts';
import { agentsOf } from './agentService.ts';
import { buildEngineHandlers } from './engineHandlers.ts';
import { createAwakeKeeper } from './keepAwake.ts';
import { buildRequestHandlers } from './requestHandlers.ts';
import { buildSetupHandlers } from './setupHandlers.ts';
import { buildPluginHandlers, buildSkillHandlers } from './skillHandlers.ts';

export function installAgents(host: Host): void {
  const { cleanup, emit, handlers, quit, shell } = host;
  const agents = agentsOf(host);
  const { moves, recents } = projectsOf(host);
  agents.bind({
    async isForeign(project) {
      const { importedFrom, received, sharedCopy } = (await recents.find(project)) ?? {};
      return Boolean(received || sharedCopy || importedFrom);
    },
  });
  moves.join(async (from) => {
    await agents.chats.close(from);
    return (at) => at !== from && agents.moved(from, at);
  });
  const outside = createOutsideSessions({ agentFolder: dirname(sessionFoldersOf(process.env).claude), log: host.log });
  cleanup.add(outside.stop);
  handlers.add({
    ...buildRequestHandlers(agents, emit, outside),
    ...buildEngineHandlers(agents, emit),
    ...buildSetupHandlers(agents, host),
    ...buildSkillHandlers(agents, shell),
    ...(flagNow('desktop-plugins') === true && buildPluginHandlers(agents)),
  });
  const awake = createAwakeKeeper(() => shell.desktop.keepAwake('An agent works on a film'));
  cleanup.add(awake.stop);
  cleanup.add(
    agents.table.onEvent((event) => {
      emit('agent:jobEvent', event);
      awake.hear(event.job);
      const { engine, failure, kind, status } = event.job;
      if (!isLive(event.job) && status !== 'cancelled' && kind !== 'mcp') {
        agents.engines.noteRun(engine, failure?.kind === 'signed-out');
        if (failure?.kind === 'not-installed') void agents.engines.recheck();
      }
    }),
  );
  cleanup.add(agents.updates.cancel);
  quit.step('work', 'agents', () => Promise.all([agents.end(), agents.setup.cancel()]));
}
