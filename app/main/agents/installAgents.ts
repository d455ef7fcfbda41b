import { createLastEngines } from '@vantora/agents/lastEngines.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { sweepPrivateFolders } from '@vantora/agents/processes/spawnPlan.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Host } from '../host.ts';
import { studioOf } from '../studio/studioService.ts';
import { agentsOf } from './agentService.ts';
import { buildEngineHandlers } from './engineHandlers.ts';
import { buildSetupHandlers } from './setupHandlers.ts';
import { buildPluginHandlers, buildSkillHandlers } from './skillHandlers.ts';

/** A film that has no picture after this time keeps the check of the agents waiting no longer. */
const longestYieldMs = 3000;

/** The agents on this computer: which there are, how they are set up, and what they can be told to read. */
export function installAgents(host: Host): void {
  const { cleanup, emit, handlers, joints, quit } = host;
  const agents = agentsOf(host);
  const { ask, engines, models } = agents;
  const lastEngines = createLastEngines({
    file: join(host.paths.data, 'agents', 'list.json'),
    whenQuiet: () =>
      Promise.race([studioOf(host).firstPicture.shown(), wait(longestYieldMs, undefined, { ref: false })]),
    onChanged: () => emit('agent:listChanged', null),
  });
  handlers.add({
    ...buildEngineHandlers(agents, emit, ask, lastEngines),
    ...buildSetupHandlers(agents, host.openExternal, ask),
    ...buildSkillHandlers(agents, ask),
    ...(flagNow('desktop-plugins') === true && buildPluginHandlers(agents)),
  });
  const working = new Set<string>();
  joints.hear('job', (job) => {
    const { engine, failure, id, kind, refusedPick, status } = job;
    if (isLive(job)) return void working.add(id);
    // Only the end itself tells something: an old job is told again whenever its changes are undone.
    if (!working.delete(id) || status === 'cancelled' || kind === 'mcp') return;
    engines.noteRun(engine, failure?.kind);
    if (refusedPick) models.noteRefused(engine, refusedPick);
  });
  void agents.prefetchAfter(host.mainWindow.opened);
  void host.mainWindow.opened.then(sweepPrivateFolders);
  cleanup.add(agents.updates.cancel);
  quit.step('work', 'agent programs', () => Promise.all([agents.setup.cancel(), agents.fast.close()]));
}
