import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';

import { parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { quote } from './prompt/quote.ts';

// A run that ends well may still have left a reviewer's comment alone, so the agent says what became of each.

type Reviewed = Pick<AgentJob, 'sent' | 'reviewCompletion' | 'reviewResults' | 'reviewCompletions'>;

/** The reviewers' comments of a request by their ids, with the words under which they were sent. */
function commentsOf({ reviewCompletion, sent }: Reviewed): Map<string, string> {
  const comments = new Map(Object.keys(reviewCompletion?.comments ?? {}).map((id) => [id, '']));
  for (const { label, review } of sent?.rows ?? [])
    if (textOf(review?.commentId)) comments.set(review!.commentId, textOf(label));
  return comments;
}

/** For the prompt; empty for a request without such comments. */
export function reviewNote(job: Reviewed): string {
  const named = [...commentsOf(job)].map(([id, label]) => (label ? `${quote(id)} (${quote(label)})` : quote(id)));
  if (!named.length) return '';
  return `This request answers reviewers' comments: ${named.join(', ')}. End your reply with <vantora-review>{"ID": "done"}</vantora-review>, one entry for each: "done" where the film now does what it asks, else "open".`;
}

/** `reply`: as the agent wrote it. A comment whose revisions the job does not hold can never be resolved by it. */
export function noteReviewResults(job: Reviewed, reply: string): void {
  const block = [...reply.matchAll(/<vantora-review>([^<]*)<\/vantora-review>/g)].at(-1)?.[1];
  const told = parseObject(block?.trim() ?? '') ?? {};
  for (const id of commentsOf(job).keys()) {
    if (told[id] !== 'done') continue;
    job.reviewResults = { ...job.reviewResults, [id]: { at: 'done' } };
    if (!job.reviewCompletion?.comments[id]) job.reviewCompletions = { ...job.reviewCompletions, [id]: 'superseded' };
  }
}
