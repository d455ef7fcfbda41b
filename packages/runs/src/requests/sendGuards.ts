/*
 * Refuses a request that repeats an earlier one, touches a comment still being worked on, or
 * builds on a job that came with the project. The jobs are narrowed to one project and three
 * checks run in turn. The first that fails is noted under its reason and thrown as a refusal.
 * Passing changes nothing and holds just for the list as given.
 */
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';

type Resend = Pick<RequestDetails, 'retryOf' | 'motionFrom' | 'takesPlaceOf' | 'replaces' | 'threadIds' | 'sent'>;

function refuse(project: Folder, reason: string, sentence: string): never {
  noteGuardRefusal('resend', reason, project);
  throw new Refusal(sentence);
}

/**
 * Nothing is paid for twice, no comment is with two agents at a time, and words that came with somebody else's project
 * never run in the person's name. Nothing may be awaited between this and the new job.
 */
export function assertNotResent(jobs: readonly JobFacts[], project: Folder, request: Resend): void {
  const { retryOf, motionFrom, takesPlaceOf, replaces = [], threadIds = [], sent } = request;
  const own = jobs.filter(({ projectPath }) => projectPath === project);
  // Without the test for undefined, a plain request would match each job that is not a retry.
  if (retryOf !== undefined && own.some((job) => job.retryOf === retryOf))
    refuse(project, 'already_resent', 'This request was already sent again.');
  // The job that this request replaces is left out, so its comments can pass to the new one.
  const busy = own.filter((job) => isLive(job) && job.id !== takesPlaceOf).flatMap((job) => job.threadIds ?? []);
  const twice = threadIds.find((id) => busy.includes(id));
  if (twice !== undefined) {
    const number = sent?.rows.find(({ comment }) => comment?.threadId === twice)?.comment?.number ?? '?';
    refuse(project, 'comment_busy', `Zibbo is still on comment #${number}; send it again when that run ends.`);
  }
  // Undefined is removed because jobs often lack `resend` or a batch, and those gaps would
  // otherwise match an unset field of the request.
  const named = new Set([retryOf, motionFrom, takesPlaceOf, ...replaces].filter((id) => id !== undefined));
  const namesOf = ({ id, resend, commentRetry }: JobFacts) => [id, resend, commentRetry?.batch];
  if (own.some((job) => job.shipped && namesOf(job).some((name) => named.has(name as string))))
    refuse(project, 'came_with_project', 'This request came with this project, so it is not sent again as yours.');
}
