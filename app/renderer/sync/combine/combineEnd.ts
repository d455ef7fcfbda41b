import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { changeSync, syncOf } from '../syncStore.ts';

/** Once the agent has made one film of two, that waits to be sent. */
export function noteCombineJobs(project: Folder, jobs: readonly AgentJob[]): void {
  const { combining } = syncOf(project);
  const job = combining && jobs.find(({ id }) => id === combining.jobId);
  if (job && !isLive(job)) {
    const at = job.undoEntryId === undefined ? 'waiting' : 'undone';
    changeSync(project, { combining: jobState(job) === 'done' ? { ...combining, at } : null });
  }
}

/** For an end that this page has not heard: it was closed then, or did not know the job yet. */
export async function findCombineEnd(project: Folder): Promise<void> {
  const jobId = syncOf(project).combining?.jobId;
  if (!jobId || syncOf(project).combining?.at !== 'working') return;
  const jobs = await desktop.agent.jobs(project);
  noteCombineJobs(project, jobs);
  const isGone = !jobs.some(({ id }) => id === jobId) && syncOf(project).combining?.jobId === jobId;
  if (isGone) changeSync(project, { combining: null });
}
