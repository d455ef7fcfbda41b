/*
 * Wraps renewAgent in notices: progress while it runs, then the outcome. The answer also decides
 * whether a job is sent again.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { noticeChannel, progressNotice } from '../../frame/notices/noticeStore.ts';
import { resend } from '../send/resend.ts';
import { useAgentChoice } from './agentChoice.ts';
import { renewAgent } from './agentUpdates.ts';

/** Renews an agent's program and tells how it went; answers whether it is a new one now. */
export async function updateAgent(engine: string): Promise<boolean> {
  const label = useAgentChoice.getState().engines.find(({ id }) => id === engine)?.label ?? engine;
  const progress = progressNotice('agent', `Updating ${label}`);
  const tell = noticeChannel('agent').showNotice;
  // Progress ends on success and failure alike, before the outcome is told.
  const answer = await renewAgent(engine).finally(progress.end);
  if (!answer.ok) tell(answer.message ?? `${label} could not be updated.`, 'error');
  else tell(answer.already ? `${label} is up to date.` : `${label} is ${answer.version} now.`);
  return answer.ok;
}

export async function updateAndResend(job: AgentJob): Promise<void> {
  // An agent that was already up to date also answers true, so the job is resent then too.
  if (await updateAgent(job.engine)) await resend(job, job.engine);
}
