import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/jobs/requestDetails.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { chooseEngine, requestAgent } from '../agents/agentChoice.ts';
import { isAgentReady, isKnownReady } from '../connect/connectAgent.ts';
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
  'fresh',
  'approves',
  'momentIds',
] as const satisfies (keyof RequestDetails)[];

const underWay = new Set<string>();

/**
 * Sends a request once more, to the agent that is chosen now or to another one. One at a time for each job. `more`: what
 * is different this time.
 */
export async function resend(job: AgentJob, engine?: string, more: RequestDetails = {}): Promise<void> {
  if (underWay.has(job.id)) return;
  underWay.add(job.id);
  try {
    if (engine === undefined && !isKnownReady(job.projectPath) && !(await isAgentReady(job.projectPath))) return;
    const now = requestAgent(job.projectPath);
    await startRun({
      project: job.projectPath,
      engine: engine ?? now.engine,
      instruction: job.instruction,
      target: job.target,
      details: {
        ...Object.fromEntries(kept.filter((name) => job[name] !== undefined).map((name) => [name, job[name]])),
        ...(engine === undefined || engine === now.engine ? now.pick : {}),
        retryOf: job.resend ?? job.id,
        ...more,
      },
    });
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
  } finally {
    underWay.delete(job.id);
  }
}

/** The other agent is the project's from now on, and gets the request. */
export async function switchEngine(job: AgentJob, engine: string): Promise<void> {
  if (await chooseEngine(engine, job.projectPath, 'run_card')) await resend(job, engine);
}
