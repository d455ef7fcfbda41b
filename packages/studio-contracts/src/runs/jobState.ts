import type { AgentJob } from './agentJob.ts';

export type JobState = 'waiting' | 'queued' | 'working' | 'asking' | 'done' | 'failed' | 'stopped';

type Stateful = Pick<AgentJob, 'status' | 'question'>;

/** The only reader of `status`. */
export function jobState({ status, question }: Stateful): JobState {
  if (status === 'running') return question ? 'asking' : 'working';
  if (status === 'awaiting-permission') return 'asking';
  return status === 'cancelled' ? 'stopped' : status;
}

const among =
  (...states: JobState[]) =>
  (job: Stateful) =>
    states.includes(jobState(job));

/** Not ended: it counts for the list, for quitting and for a job that waits behind it. */
export const isLive = among('waiting', 'queued', 'working', 'asking');

/** Holds its project: locks stay, undo is refused. A job nobody has addressed yet holds nothing. */
export const isActive = among('queued', 'working', 'asking');

/** Can be stopped and corrected. */
export const isAtWork = among('working', 'asking');

/** Worth keeping the computer awake for. */
export const keepsAwake = among('working');

/** It changes the project right now, and has begun to. */
export function hasWritten(job: Stateful & Pick<AgentJob, 'log' | 'holdsTimeline'>): boolean {
  const wrote = job.log.some(({ kind }) => kind === 'write' || kind === 'edit' || kind === 'stage');
  return isActive(job) && (wrote || job.holdsTimeline === true);
}

type Answerable = Stateful & Pick<AgentJob, 'expiredQuestion' | 'plan' | 'chatOffer' | 'failure' | 'dismissed'>;

/** Something waits for the person. `seen`: the person has looked at the job since it ended. */
export function needsPerson(job: Answerable, seen: boolean): boolean {
  const state = jobState(job);
  if (state === 'asking') return true;
  if (isLive(job) || job.dismissed) return false;
  const openPlan = job.plan && !job.plan.started;
  const openOffer = job.chatOffer && !job.chatOffer.opened;
  return Boolean(job.expiredQuestion || openPlan || openOffer) || (state === 'failed' && !seen);
}
