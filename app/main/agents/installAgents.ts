import { createOutsideSessions } from '@vantora/runs/sessions/outsideSessions.ts';
import { sessionFoldersOf } from '@vantora/runs/sessions/sessionFiles.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { projectsOf } from '../projects/projectService.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { agentsOf } from './agentService.ts';
import { followWaitingRequests } from './waitingRequests.ts';
import { buildEngineHandlers } from './engineHandlers.ts';
import { createAwakeKeeper } from '@vantora/runs/keepAwake.ts';
import { createLastEngines } from '@vantora/agents/lastEngines.ts';
import { buildRequestHandlers } from '../runs/requestHandlers.ts';
import { buildSetupHandlers } from './setupHandlers.ts';
import { buildPluginHandlers, buildSkillHandlers } from './skillHandlers.ts';

/** A film that has no picture after this time keeps the check of the agents waiting no longer. */
const longestYieldMs = 3000;

export function installAgents(host: Host): void {
  const { cleanup, emit, handlers, joints, quit, shell } = host;
  const agents = agentsOf(host);
  const { ask } = agents;
  const { moves } = projectsOf(host);
  joints.provide('jobs', agents.table);
  followWaitingRequests(host, agents);
  moves.join(async (from) => {
    await agents.chats.close(from);
    return (at) => at !== from && agents.moved(from, at);
  });
  const outside = createOutsideSessions({ agentFolder: dirname(sessionFoldersOf(process.env).claude), log: host.log });
  cleanup.add(outside.stop);
  // An agent in a terminal is not told of other changes, and would write over them.
  joints.hear('lock', (project) =>
    outside.isActive(realPathKey(project))
      ? 'A terminal agent run is active in this project. Wait for it to finish before making another change.'
      : undefined,
  );
  const lastEngines = createLastEngines({
    file: join(host.paths.data, 'agents', 'list.json'),
    whenQuiet: () =>
      Promise.race([studioOf(host).firstPicture.shown(), wait(longestYieldMs, undefined, { ref: false })]),
    onChanged: () => emit('agent:listChanged', null),
  });
  handlers.add({
    ...buildRequestHandlers(agents, emit, outside, ask),
    ...buildEngineHandlers(agents, emit, ask, lastEngines),
    ...buildSetupHandlers(agents, host.openExternal, ask),
    ...buildSkillHandlers(agents, ask),
    ...(flagNow('desktop-plugins') === true && buildPluginHandlers(agents)),
  });
  const awake = createAwakeKeeper(() => shell.desktop.keepAwake('An agent works on a film'));
  cleanup.add(awake.stop);
  const working = new Set<string>();
  cleanup.add(
    agents.table.onEvent((event) => {
      emit('agent:jobEvent', event);
      awake.hear(event.job);
      const { engine, failure, id, kind, refusedPick, status } = event.job;
      if (isLive(event.job)) return void working.add(id);
      // Only the end itself tells something: an old job is told again whenever its changes are undone.
      if (!working.delete(id) || status === 'cancelled' || kind === 'mcp') return;
      agents.engines.noteRun(engine, failure?.kind);
      if (refusedPick) agents.models.noteRefused(engine, refusedPick);
    }),
  );
  void agents.prefetchAfter(host.mainWindow.opened);
  cleanup.add(agents.updates.cancel);
  quit.step('work', 'agents', () => Promise.all([agents.end(), agents.setup.cancel(), agents.fast.close()]));
}
