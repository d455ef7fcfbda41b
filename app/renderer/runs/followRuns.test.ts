/*
 * Drives followRuns against a stubbed bridge whose answers are released by hand, so that the tests
 * choose the order in which lists arrive and read the outcome from the useRuns store.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { followRuns, useRuns } from './runList.ts';

afterEach(() => void vi.unstubAllGlobals());

function playMain() {
  const answers: ((jobs: Partial<AgentJob>[]) => void)[] = [];
  const agent = { jobs: () => new Promise((answer) => answers.push(answer)), onJobEvent: () => () => {} };
  vi.stubGlobal('desktop', { agent });
  return answers;
}
const shown = () => [...useRuns.getState().runs.values()].map(({ id, status }) => `${id} ${status}`);

test('a run that ended while the person was on Home has ended when they are back', async () => {
  const answers = playMain();
  for (const status of ['running', 'done'] as const) {
    const leave = followRuns('/film');
    // In the second round the store still holds 'j running' from the first visit, and the 'done'
    // answer must win over it.
    answers.at(-1)!([{ id: 'j', projectPath: '/film', status }]);
    await expect.poll(shown).toEqual([`j ${status}`]);
    leave();
  }
});

test('from one film to another and back, late answers bring nothing', async () => {
  const answers = playMain();
  for (const project of ['/a', '/b']) followRuns(project)();
  const leave = followRuns('/a');
  // Answer 1 is for /b and 0 for the first visit to /a, both stopped already; 2 belongs to the
  // visit that still runs.
  for (const place of [1, 0, 2]) answers[place]!([{ id: `${place}`, status: 'done' }]);
  await expect.poll(shown).toEqual(['2 done']);
  leave();
});
