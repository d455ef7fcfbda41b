/*
 * Waits until a job is no longer live, the time is up or the signal aborts, and answers with its
 * state in each case. Reaching the limit is no error, so callers must look at the state of the job
 * they get.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { JobTable } from './jobTable.ts';

/** The job when it has ended; as it is when the time is up or nobody waits any more. */
export async function waitForJob(
  { onEvent, show }: Pick<JobTable, 'onEvent' | 'show'>,
  id: string,
  timeoutMs: number,
  signal?: AbortSignal,
): Promise<AgentJob> {
  let last = show(id);
  if (!last) {
    throw new Refusal(
      `No agent job ${JSON.stringify(id)} in this app session. If agent.run or comments.post gave it before the app restarted, the request was not run: send it again. An export's jobId (from render.start) is followed with render.wait; an agent run's comes from agent.run or agent.jobs.`,
    );
  }
  // A signal that has already aborted fires no further event, so it is checked before listening.
  if (!isLive(last) || signal?.aborted) return last;
  await new Promise<void>((settle) => {
    const end = () => {
      clearTimeout(limit);
      stopHearing();
      signal?.removeEventListener('abort', end);
      settle();
    };
    // With unref, this timer alone does not keep the process running.
    const limit = setTimeout(end, timeoutMs).unref();
    const stopHearing = onEvent(({ job }) => {
      if (job.id !== id) return;
      last = job;
      if (!isLive(job)) end();
    });
    signal?.addEventListener('abort', end);
  });
  // Falls back to the state last heard when the table no longer shows the job.
  return show(id) ?? last;
}
