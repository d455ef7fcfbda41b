/*
 * Follows one plan through refused, failed and repeated starts, with functions in place of the
 * real making and running of projects. A separate table checks which tag of a page is given motion
 * blur.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';

import { withSubtleBlur } from '@vantora/runs/motionBlur/withSubtleBlur.ts';
import { holdProjects } from './projectHolds.ts';
import { createPlanStarter } from './startPlan.ts';

test('a plan starts once; a project whose run failed to start is used at the next try, not made again', async () => {
  const projects = ['A', 'B', 'C'].map((name) => ({ name, brief: name }));
  const job = { status: 'done', projectPath: '/plans/Film', plan: { title: '', projects } } as AgentJob;
  const made: string[] = [];
  let failing = 'A';
  const start = createPlanStarter({
    checkStart: async () => {},
    keep: () => {},
    isListed: async () => true,
    // `push` answers the new length, so each folder's number shows when it was made: the first is
    // `/plans/A1`.
    make: async (_job, { name }) => `/plans/${name}${made.push(name)}`,
    run: async (_job, _project, brief) => (brief === failing ? Promise.reject(new Error('no agent')) : `job ${brief}`),
  });
  await expect(start(job, ['Z'])).rejects.toThrow('Tick at least one');
  await holdProjects([job.projectPath], 'moved', () =>
    expect(start(job)).rejects.toThrow('is being moved. Start the plan'),
  );
  // A is made but its run fails. Nothing has started, so the plan may be tried again.
  await expect(start(job)).rejects.toThrow('no agent');

  failing = 'C';
  // The second call comes before the first has finished, and is refused because `started` is
  // already set. The first goes in the plan's order, not that of the names: A runs in `A1`, then C
  // is made and fails.
  const [first, second] = await Promise.allSettled([start(job, ['C', 'A']), start(job)]);
  expect([first, second]).toMatchObject([
    { reason: { message: 'no agent' } },
    { reason: { message: 'That plan has already started.' } },
  ]);
  // A has its job, so the plan stays started although C failed.
  expect([made, job.plan!.started]).toEqual([['A', 'C'], [{ name: 'A', projectPath: '/plans/A1', jobId: 'job A' }]]);
});

// The attribute's name in a comment or a title does not make a root. A root that already says
// `off` gives undefined.
test.each([
  [
    '<!-- <a data-composition-id> --><p title="data-composition-id"><div\ndata-composition-id="a"><i data-composition-id="b">',
    '<div data-motion-blur="on" data-motion-blur-events="on"\n',
  ],
  ['<div data-motion-blur="off" data-composition-id="a"><i data-composition-id="b">', undefined],
])('only a root that has not been told gets motion blur: %s', (html, holds) => {
  expect(withSubtleBlur(html)).toEqual(holds && expect.stringContaining(holds));
});
