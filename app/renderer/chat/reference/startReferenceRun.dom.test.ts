/*
 * Checks the start of a reference run and the warning before it against a faked desktop, by what
 * lands in the reference record and which calls reach the agent.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test, vi } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { setProject } from '../../frame/project/projectSession.ts';
import { referenceOf } from '../../composer/references/referenceState.ts';
import { referenceVideoLimitNote, startReferenceVideoRun } from './startReferenceRun.ts';

const project = { id: 'p', path: '/film', name: 'Holm', createdAt: 1 } as RecentProject;

test('a start that fails can be tried again; two at once send one request, and none follows', async () => {
  const [run, setSkill] = [vi.fn(async () => 'job'), vi.fn()];
  fakeDesktop({ agent: { run, setSkill, skills: async () => ({ workflows: [{ id: 'o', name: 'viral-clone' }] }) } });
  // No skill is named here, so the usual one is looked up by name and switched on by its id, 'o'.
  referenceOf('/film').setState({ createdAt: 1, video: { path: 'assets/ad.mp4', label: 'Ad' }, words: 'for us' });

  // No project is open yet, so this start fails and must leave the record ready for another.
  await startReferenceVideoRun(project);
  expect(referenceOf('/film').getState()).toMatchObject({
    started: false,
    failure: "Open this project's chat to start.",
  });

  setProject(project);
  // The second call meets the first still under way; the one after it finds the record already
  // started.
  await Promise.all([startReferenceVideoRun(project), startReferenceVideoRun(project)]);
  await startReferenceVideoRun(project);
  expect(run).toHaveBeenCalledOnce();
  expect(setSkill).toHaveBeenLastCalledWith('/film', 'o', true, 'claude');
  expect(referenceOf('/film').getState()).toMatchObject({ started: true, runId: 'job', failure: null });
});

test.each([
  [92, expect.stringMatching(/^Claude Code: 92% of the Weekly limit is used\. A reference video can run/)],
  [40, null],
])('the note at %i%%', async (usedPercent, note) => {
  fakeDesktop({ agent: { usageLimits: async () => ({ claude: { windows: [{ label: 'Weekly', usedPercent }] } }) } });
  expect(await referenceVideoLimitNote()).toEqual(note);
});
