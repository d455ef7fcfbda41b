/*
 * Answers questions about requests: the whole job for full detail, otherwise a brief with
 * shortened texts and file lists. A list gives less of each job than a single answer does, 200
 * characters of message and 5 files against 2000 and 20.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

type Detail = 'short' | 'full';

const listLimit = 20;

/**
 * The ellipsis comes on top of the limit, so a longer text cut to 160 is 161 characters long.
 */
const cut = (text: string | undefined, most: number) =>
  text !== undefined && text.length > most ? `${text.slice(0, most)}…` : text;

/** What an outside program needs to know of a request; every field that is not set is left out. */
function jobBrief(job: AgentJob, { message, files }: { message: number; files: number }) {
  const {
    activity,
    changedFiles,
    endedAt,
    engine,
    failure,
    from,
    id,
    instruction,
    kind,
    queuePlace,
    startedAt,
    status,
  } = job;
  const brief = {
    id,
    kind,
    status,
    engine,
    activity: cut(activity, 160) || undefined,
    instruction: cut(instruction, 120),
    message: cut(job.message, message),
    failure: failure && { kind: failure.kind, message: cut(failure.message, 240) },
    from,
    queuePlace,
    startedAt,
    endedAt,
    changedFiles: changedFiles?.slice(0, files),
    changedFileCount: changedFiles?.length,
    steps: job.log.length,
  };
  // Only undefined is dropped; a count of 0 stays.
  return Object.fromEntries(Object.entries(brief).filter(([, value]) => value !== undefined));
}

/** Newest first, as they come. */
export function jobsAnswer(
  jobs: readonly AgentJob[],
  { limit, since = 0, detail }: { limit?: number; since?: Epoch; detail: Detail },
) {
  // A job that started exactly at since is left out.
  const wanted = jobs.filter(({ startedAt }) => startedAt > since);
  // The default limit of 20 is for briefs; full detail without a limit gives every wanted job.
  if (detail === 'full') return wanted.slice(0, limit);
  return wanted.slice(0, limit ?? listLimit).map((job) => jobBrief(job, { message: 200, files: 5 }));
}

export const jobAnswer = (job: AgentJob, detail: Detail) =>
  detail === 'full' ? job : jobBrief(job, { message: 2000, files: 20 });

/** The program that calls, by the name it gives to servers. */
export function senderOf(userAgent: string | null | undefined): string {
  // A header of my-tool/1.4 gives my-tool; an absent or blank one ends as another app.
  const [word = ''] = (userAgent ?? '').trim().split(/[/\s]/);
  if (/codex/i.test(word)) return 'Codex';
  return /claude/i.test(word) ? 'Claude' : word || 'another app';
}
