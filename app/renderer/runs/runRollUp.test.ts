/*
 * Checks which single word runRollUp gives for a mix of runs, depending on when the person last
 * looked, whether the project is open and whether it is snoozed.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { runRollUp } from './runRollUp.ts';

const job = (status: AgentJob['status'], more: Partial<AgentJob> = {}) =>
  ({ status, log: [], ...more }) as unknown as AgentJob;
const ended = (status: AgentJob['status'], endedAt: number) => job(status, { endedAt });

// The last look is at 10 throughout, so an end at 20 is news and one at 5 is not. A finished plan
// counts as a question only while no other run is working or queued.
test.each([
  {
    why: 'an answer is wanted, whatever else goes on',
    jobs: [job('running'), job('awaiting-permission')],
    is: 'needs',
  },
  { why: 'a failure nobody has seen', jobs: [job('running'), ended('failed', 20)], is: 'failed' },
  { why: 'a failure before the last look', jobs: [job('running'), ended('failed', 5)], is: 'working' },
  { why: 'a snoozed project stays quiet about a failure', jobs: [ended('failed', 20)], quiet: true, is: undefined },
  { why: 'an end that the person is looking at', jobs: [ended('done', 20)], current: true, is: undefined },
  {
    why: 'a plan that was passed over for the next request',
    jobs: [job('done', { endedAt: 20, plan: { title: 'Routes', projects: [] } }), job('running')],
    is: 'working',
  },
  { why: 'an end behind their back', jobs: [ended('done', 20)], is: 'done' },
])('$why', ({ is, jobs, ...looked }) => {
  expect(runRollUp(jobs, { seen: 10, ...looked })).toBe(is);
});
