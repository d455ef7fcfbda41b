import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState, type JobState } from '@vantora/studio-contracts/runs/jobState.ts';

interface ReviewThread {
  id: string;
  revision: number;
  statusRevision?: number | null;
  resolved: boolean;
}

/**
 * How far the agent is with a reviewer's comment; nothing once the comment is no longer the one that was sent. `job`: the
 * last one that was sent with it. A resolved one is followed only while that job's result is what resolved it.
 */
export function reviewCommentState(
  { id, resolved, revision, statusRevision }: ReviewThread,
  staged: ReadonlySet<string>,
  job: AgentJob | undefined,
): JobState | 'staged' | undefined {
  const completion = job?.reviewCompletions?.[id];
  if (resolved) return completion === 'resolved' && !job?.undoEntryId ? 'done' : undefined;
  if (staged.has(id)) return 'staged';
  const sent = job?.sent?.rows.find(({ review }) => review?.commentId === id)?.review;
  if (!job || !sent || (sent.statusRevision ?? null) !== (statusRevision ?? null) || sent.revision !== revision)
    return undefined;
  if (job.undoEntryId || job.partlyUndone || completion === 'superseded') return undefined;
  const state = jobState(job);
  return state === 'done' && (sent.statusRevision === undefined || !job.reviewResults?.[id]) ? undefined : state;
}
