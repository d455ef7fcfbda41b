import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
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

/** Sends a request once more, to the agent that is chosen now or to another one. `more`: what is different this time. */
export async function resend(job: AgentJob, engine?: string, more?: RequestDetails): Promise<void> {
  await resendAs(job, engine, more);
}

/** The same, and answers the new run's id. */
export function resendAs(job: AgentJob, engine?: string, more: RequestDetails = {}): Promise<string | undefined> {
  return followUp(job, async () => {
    const isReady = engine !== undefined || isKnownReady(job.projectPath) || (await isAgentReady(job.projectPath));
    return isReady ? sendAgain(job, engine, more) : undefined;
  });
}

/** The agent that was stopped goes on from what it remembers. Another one has never heard of it, and gets the whole. */
export async function continueRun(job: AgentJob): Promise<void> {
  const { fresh, projectPath: project, sessionId, steers = [], steersDelivered = 0 } = job;
  await followUp(job, async () => {
    if (!(await isAgentReady(project))) return undefined;
    const { engine, pick } = requestAgent(project);
    if (sessionId === undefined || fresh || engine !== job.engine) return sendAgain(job);
    // Its comments hear how it ends, and its tools stay at hand.
    const lasting = fieldsOf(job, ['threadIds', 'abilities', 'brandKit', 'formatSkill', 'scene']);
    const unread = steers.slice(steersDelivered);
    const details = { ...pick, ...lasting, ...(unread.length > 0 && { steers: unread }) };
    return startRun({ project, engine, instruction: 'Continue where you stopped.', target: null, details });
  });
}

/** The other agent is the project's from now on, and gets the request. */
export async function switchEngine(job: AgentJob, engine: string): Promise<void> {
  if (await chooseEngine(engine, job.projectPath, 'run_card')) await resend(job, engine);
}

const fieldsOf = (job: AgentJob, names: readonly (typeof kept)[number][]): RequestDetails =>
  Object.fromEntries(names.filter((name) => job[name] !== undefined).map((name) => [name, job[name]]));

function sendAgain(job: AgentJob, engine?: string, more?: RequestDetails): Promise<string> {
  const { id, instruction, projectPath: project, resend: retryOf = id, target } = job;
  const now = requestAgent(project);
  const pick = (engine ?? now.engine) === now.engine && now.pick;
  const details = { ...fieldsOf(job, kept), ...pick, retryOf, ...more };
  return startRun({ project, engine: engine ?? now.engine, instruction, target, details });
}

const underWay = new Set<string>();

/** One at a time for each job; a failure is told. */
async function followUp({ id }: AgentJob, send: () => Promise<string | undefined>) {
  if (underWay.has(id)) return undefined;
  underWay.add(id);
  try {
    return await send();
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    return undefined;
  } finally {
    underWay.delete(id);
  }
}
