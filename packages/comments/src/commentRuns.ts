import type { CommentStatus } from '@vantora/studio-contracts/comments/commentThread.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

import type { CommentLog } from './commentLog.ts';
import { verdictOf } from './commentPrompt.ts';

const longestReply = 2000;
const stopped = 'The run was stopped before it finished.';

/** Moves comments with the runs that carry them. `wordsOf`: a run's last words, as they may be kept in the project. */
export function createCommentRuns(log: CommentLog, wordsOf: (job: AgentJob) => string) {
  /** Jobs with comments that have not ended, and whether each has begun. */
  const live = new Map<string, boolean>();
  /** Threads that a run has taken up since the launch. A copy of a project has threads of the same ids. */
  const takenUp = new Set<string>();
  const placeOf = (project: Folder, threadId: string) => `${project}\n${threadId}`;

  function outcomeOf(job: AgentJob, number: number | undefined): { status: CommentStatus; reply?: string } | undefined {
    if (isAtWork(job)) return { status: 'in_progress' };
    // Words that are taken back into the chat's box bring their comments along.
    if (job.dismissed) return job.kind === 'comment' ? { status: 'resolved' } : undefined;
    if (job.status === 'done') return verdictOf(wordsOf(job), number, job.threadIds!.length);
    const reply = job.status === 'failed' ? `The run failed: ${wordsOf(job) || 'no reason given'}` : stopped;
    return { status: 'open', reply };
  }

  const settle = (job: AgentJob, threadId: string) =>
    log.append(job.projectPath, (threads) => {
      const { status, reply } = outcomeOf(job, threads.get(threadId)?.number) ?? {};
      const told = { jobId: job.id, ...(reply && { reply: reply.slice(0, longestReply) }) };
      return status && { type: 'status', actor: 'agent', threadId, status, ...told };
    });

  return {
    /** Hears of every change of a job. */
    follow(job: AgentJob): void {
      const { id, threadIds = [] } = job;
      if (threadIds.length === 0) return;
      const begins = isAtWork(job) && !live.get(id);
      const ends = !isLive(job) && live.delete(id);
      if (isLive(job)) live.set(id, isAtWork(job));
      if (!begins && !ends) return;
      for (const threadId of threadIds) {
        takenUp.add(placeOf(job.projectPath, threadId));
        void settle({ ...job }, threadId).catch((failure: unknown) => noteError(failure, 'settleComment'));
      }
    },

    /** A run that ended with the app has told its comments nothing: they would be in progress for ever. */
    async reopenLeft(project: Folder): Promise<void> {
      for (const { id: threadId, status, external } of (await log.threads(project)).values()) {
        if (status !== 'in_progress' || external) continue;
        const reopened = { type: 'status', actor: 'agent', threadId, status: 'open', reply: stopped } as const;
        await log.append(project, () => (takenUp.has(placeOf(project, threadId)) ? undefined : reopened));
      }
    },
  };
}
