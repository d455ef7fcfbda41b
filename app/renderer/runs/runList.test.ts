/*
 * Checks how mergeRuns joins the page's own records with a list from the bridge: which copy wins
 * under a shared key, and which fields a report may still change.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { mergeRuns, runKey } from './runList.ts';

const job = (id: string, more: Partial<AgentJob> = {}) =>
  ({ id, projectPath: '/film', activity: '', ...more }) as unknown as AgentJob;
const known = (...jobs: AgentJob[]) => new Map(jobs.map((one) => [runKey(one), one]));

// In the first case both records have the key 'c' but differ in id, which marks the page's own as
// pending, so the job replaces it.
test.each([
  {
    why: 'the job takes the place of the page’s own record',
    page: [job('c', { clientId: 'c' })],
    list: [job('j', { clientId: 'c', activity: 'Reading' })],
    ids: ['j'],
    activity: 'Reading',
  },
  {
    why: 'an older answer does not undo what an event has told',
    page: [job('j', { activity: 'newer' })],
    list: [job('j', { activity: 'older' })],
    ids: ['j'],
    activity: 'newer',
  },
  { why: 'a dismissed one is no run', page: [], list: [job('j', { dismissed: true })], ids: [] },
])('$why', ({ activity, ids, list, page }) => {
  const merged = [...mergeRuns(known(...page), list).values()];
  expect(merged.map(({ id }) => id)).toEqual(ids);
  expect(merged[0]?.activity).toBe(activity);
});

// The reported job has an empty activity, so 'now' survives only if nothing but the path is taken
// over.
test('a project that moved changes the place of a run, nothing else', () => {
  const [moved] = mergeRuns(known(job('j', { activity: 'now' })), [job('j', { projectPath: '/new' })]).values();
  expect(moved).toMatchObject({ projectPath: '/new', activity: 'now' });
});
