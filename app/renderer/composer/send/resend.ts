import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/jobs/requestDetails.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { requestAgent } from '../agents/agentChoice.ts';
import { startRun } from './startRun.ts';

/** What the person asked, without what the earlier run made of it. */
const kept = [
  'ask',
  'attachments',
  'mark',
  'moment',
  'still',
  'playhead',
  'gestures',
  'threadIds',
  'steers',
  'sent',
  'scene',
  'formatSkill',
  'noGeneration',
  'shownOn',
  'brandKit',
  'abilities',
  'replaces',
] as const satisfies (keyof RequestDetails)[];

const underWay = new Set<string>();

/** Sends a request once more, to the agent that is chosen now or to another one. One at a time for each job. */
export async function resend(job: AgentJob, engine?: string): Promise<void> {
  if (underWay.has(job.id)) return;
  underWay.add(job.id);
  const now = requestAgent(job.projectPath);
  try {
    await startRun({
      project: job.projectPath,
      engine: engine ?? now.engine,
      instruction: job.instruction,
      target: job.target,
      details: {
        ...Object.fromEntries(kept.filter((name) => job[name] !== undefined).map((name) => [name, job[name]])),
        ...(engine === undefined || engine === now.engine ? now.pick : {}),
        retryOf: job.resend ?? job.id,
      },
    });
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  } finally {
    underWay.delete(job.id);
  }
}
