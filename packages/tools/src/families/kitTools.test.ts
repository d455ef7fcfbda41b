/*
 * Runs the kit tool against a real job table with a stubbed assistant and plays out the three ends
 * of a question: yes, no, and a stop while it is open. The change must happen for the yes alone,
 * and no question may be left behind.
 */
import { endAsk } from '@vantora/runs/foldEvent.ts';
import { openJobs } from '@vantora/runs/jobs.testkit.ts';
import { expect, test } from 'vitest';
import { callTool } from '../callTool.ts';
import { buildKitTools } from './kitTools.ts';

test.each([
  { answer: 'Change the kit', changes: 1, told: '{"applied":true,"note":"Done","kit":"teal"}' },
  { answer: 'Not now', changes: 0, told: 'did not approve' },
  { answer: undefined, changes: 0, told: 'The run stopped.' },
])('a brand kit is changed only by the person’s yes: $answer', async ({ answer, changes, told }) => {
  const { project, send, table } = await openJobs();
  const [job, call] = [send(), new AbortController()];
  // Counts calls of `keep`; its `context` must come back to the agent under the name `kit`.
  let kept = 0;
  async function keep() {
    kept++;
    return { applied: true, note: 'Done', context: 'teal' };
  }
  const proposal = { kind: 'card', summary: 'Make it teal?', kit: { id: 'kit', name: 'Ferry' }, keep } as const;
  const [askZibbo] = buildKitTools(table, async () => proposal, undefined).tools;
  const calling = callTool(askZibbo!, { ask: 'Teal' }, { project, job: job.id, signal: call.signal });

  // The call is not awaited yet, since it waits for the answer. Polling makes sure that the
  // question is open before its `requestId` is read below.
  await expect.poll(() => job.own.asks[0]?.items).toMatchObject([{ question: 'Make it teal?', kitIds: ['kit'] }]);
  if (answer) endAsk(job, job.own.asks[0]!.requestId, { approval: [answer] });
  else call.abort();
  expect((await calling).content).toEqual([{ type: 'text', text: expect.stringContaining(told) as string }]);
  // The empty list shows that the question was taken down, after a stop as well.
  expect([kept, job.own.asks]).toEqual([changes, []]);
});
