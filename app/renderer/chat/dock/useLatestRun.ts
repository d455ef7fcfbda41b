import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';

/** The run of the open chat that began last, as long as it is of interest: other runs' words draw nothing anew. */
export function useLatestRun(matters: (job: AgentJob) => boolean): AgentJob | undefined {
  const chat = useChats(({ current }) => current);
  return useRuns(({ runs }) => {
    let latest: AgentJob | undefined;
    for (const job of runs.values()) {
      const isHere = (job.chatStart?.id ?? null) === chat || job.id === job.clientId;
      if (isHere && job.startedAt >= (latest?.startedAt ?? 0)) latest = job;
    }
    return latest && matters(latest) ? latest : undefined;
  });
}
