import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';
import { hasCard } from '../model/cardList.ts';

/**
 * The run of the open chat that began last, as long as it is of interest: other runs' words draw nothing anew. What another
 * program would like, and what is written down for a plugin, take nothing from it.
 */
export function useLatestRun(matters: (job: AgentJob) => boolean): AgentJob | undefined {
  const chat = useChats(({ current }) => current);
  return useRuns(({ runs }) => {
    let latest: AgentJob | undefined;
    for (const job of runs.values()) {
      const isHere = (job.chatStart?.id ?? null) === chat || job.id === job.clientId;
      if (!isHere || !hasCard(job) || jobState(job) === 'waiting') continue;
      if (job.startedAt >= (latest?.startedAt ?? 0)) latest = job;
    }
    return latest && matters(latest) ? latest : undefined;
  });
}
