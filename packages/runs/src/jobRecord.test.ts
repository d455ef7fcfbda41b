import type { AgentJob, JobEvent } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';

import { newOwn, publicJob } from './jobRecord.ts';
import { openJobs } from './jobs.testkit.ts';

test('nothing that the main process keeps for itself can be sent to a page', async () => {
  const { send } = await openJobs();
  const record = send({ inner: { prompt: 'for the agent alone', sentAt: 1 } });
  // @ts-expect-error A record is no public job: it must go through `publicJob`.
  const event: JobEvent = { type: 'job', job: record };
  // @ts-expect-error Nor can what is private be added to one.
  const more: AgentJob = { ...publicJob(record), own: newOwn() };
  expect([event.job, more].map((job) => 'own' in job)).toEqual([true, true]);
  expect(publicJob(record)).not.toHaveProperty('own');
  expect(JSON.stringify(publicJob(record))).not.toContain('for the agent alone');
});
