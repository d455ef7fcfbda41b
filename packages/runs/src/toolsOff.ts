import { toolServerName } from '@vantora/agents/commandLines/runOptions.ts';
import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import type { RunFacts } from '@vantora/agents/parsers/runFacts.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import type { JobRecord } from './jobRecord.ts';

/**
 * Whether an agent that was given the app's tools works without them. Some agents list their tool servers as they begin;
 * of the others only the end of the turn can tell, by which they would have asked for the tools. A launcher brings its
 * own, and so does an agent that keeps the app's entry in its settings.
 */
export function lacksTools(job: JobRecord, { mcpServers }: RunFacts): boolean {
  const { features, toolsKey, toolsListedAt } = job.own.agent;
  if (!toolsKey || features || factsOf(job.engine)?.keepsToolEntry) return false;
  if (!mcpServers) return toolsListedAt === undefined;
  const status = mcpServers.find(({ name }) => name === toolServerName)?.status ?? 'missing';
  return status !== 'connected' && status !== 'pending';
}

export function noteToolsOff(job: JobRecord, { have, mcpServers }: RunFacts): void {
  if (job.own.agent.toolsOff) return;
  const label = engineLabel(job.engine);
  job.own.agent.toolsOff = `${label} did not load Vantora’s own tools, so it works without them.`;
  const servers = mcpServers?.map(({ name, status }) => `${name} ${status}`).join(', ') || 'none';
  noteError(new Error(`${label} ${have ?? ''} began without the app's tools. Its servers: ${servers}.`), 'runTools');
}
