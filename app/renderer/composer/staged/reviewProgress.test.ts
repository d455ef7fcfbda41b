/*
 * Checks when a sent review comment still shows the state of its job. Each case changes the
 * comment or the job in one respect or two, starting from a pair that match and are at work.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { reviewCommentState } from './reviewProgress.ts';

const sent = { words: '', rows: [{ review: { commentId: 'c', revision: 1, statusRevision: 4 } }] };

test.each<{ why: string; thread?: object; job?: Partial<AgentJob>; is: string | undefined }>([
  { why: 'sent, and at work', is: 'working' },
  { why: 'edited since it was sent', thread: { revision: 2 }, is: undefined },
  { why: 'done without a word on it', job: { status: 'done' }, is: undefined },
  { why: 'done', job: { status: 'done', reviewResults: { c: {} } }, is: 'done' },
  { why: 'done and undone', job: { status: 'done', reviewResults: { c: {} }, undoEntryId: 'u' }, is: undefined },
  { why: 'resolved by somebody else', thread: { resolved: true }, is: undefined },
])('$why', ({ is, job, thread }) => {
  // Revision 1 and status revision 4 equal those in `sent`, so a case that overrides neither
  // passes the comparison.
  const comment = { id: 'c', revision: 1, statusRevision: 4, resolved: false, ...thread };
  expect(reviewCommentState(comment, new Set(), { status: 'running', sent, ...job } as AgentJob)).toBe(is);
});
