/*
 * Runs `runMark` on one partial job per row against a fixed clock and compares kind and label,
 * joined by a space; undefined stands for no mark.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { END_STAYS, runMark } from './runMark.ts';

test.each<{ why: string; job: Partial<AgentJob>; says: string | undefined }>([
  { why: 'nobody has addressed it yet', job: { status: 'waiting' }, says: undefined },
  { why: 'its place is not known yet', job: { status: 'queued' }, says: 'queued In line' },
  { why: 'nobody is before it', job: { status: 'queued', queuePlace: 1 }, says: 'queued Next in line' },
  { why: 'its place is known', job: { status: 'queued', queuePlace: 2 }, says: 'queued 2nd in line' },
  {
    why: 'a tool waits for leave',
    job: { status: 'awaiting-permission', permission: { tool: 'Bash' } },
    says: 'asking Bash',
  },
  { why: 'at work without a word', job: { status: 'running', activity: '' }, says: 'working Working' },
  { why: 'just done', job: { status: 'done', endedAt: 1001 }, says: 'done Done' },
  { why: 'done a while ago', job: { status: 'done', endedAt: 1000 }, says: undefined },
  { why: 'stopped by the person', job: { status: 'cancelled', endedAt: 1001 }, says: 'failed Stopped' },
  { why: 'nobody knows when it ended', job: { status: 'failed' }, says: undefined },
])('$why', ({ job, says }) => {
  // The clock stands at 7000. An end at 1001 runs out at 7001 and still shows, while one at 1000
  // runs out at exactly 7000 and is gone. The cast lets a row name just the fields that matter to
  // it.
  const mark = runMark(job as AgentJob, 1000 + END_STAYS);
  expect(mark ? `${mark.kind} ${mark.label}` : undefined).toBe(says);
});
