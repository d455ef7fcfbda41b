/*
 * Follows run notices through one story, in which each step builds on the entries left by the one
 * before. `told` collects what was shown, while `count` and `has` tell what is still unseen, and
 * the two may differ.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { createRunNotices } from './runNotices.ts';

const question = { id: 'q1', items: [{ id: 'a', question: 'Blue or red?' }] } as AgentJob['question'];

test('what the person has not seen is told once, counted, and forgotten when they look', async () => {
  let looksAt: string | undefined = '/seen';
  const told: string[] = [];
  const notices = createRunNotices({
    lookedAt: async () => looksAt,
    isAsleep: async (project) => project === '/asleep',
    show: ({ kind, project, body }) => told.push(`${kind} ${project}: ${body}`),
    changed: () => undefined,
  });
  const hear = (id: string, projectPath: string, state: Partial<AgentJob>) =>
    notices.job({ id, kind: 'run', projectPath, ...state } as AgentJob);

  // This run was never heard as live, so its end is no news.
  await hear('old', '/film', { status: 'done', message: 'Ended before the app started.' });
  await hear('one', '/film', { status: 'running', question });
  // The same question again has the same id, `one?q1`, and is neither told nor counted twice.
  await hear('one', '/film', { status: 'running', question });
  expect([notices.count(), notices.has('/film')]).toEqual([1, true]);
  // Running without a question means it was answered, so its entry goes.
  await hear('one', '/film', { status: 'running' });
  expect(notices.count(), 'answered').toBe(0);
  await hear('one', '/film', { status: 'done', message: '**The title** is red.\nMore.' });
  // The first end took the run out of the live ones, so this second end is not told.
  await hear('one', '/film', { status: 'done', message: 'Checked as well.' });

  for (const project of ['/seen', '/asleep']) {
    await hear(project, project, { status: 'running' });
    // Both end with an expired question. The project looked at leaves no entry; the sleeping one
    // is counted but shows no notice, which is why neither is in `told`.
    await hear(project, project, { status: 'done', expiredQuestion: question });
  }
  await notices.exportEnded('film', { kind: 'export_ready', project: '/film', body: 'Export ready.' });
  expect(told).toEqual([
    'run_question /film: Blue or red?',
    'run_ready /film: The title is red.',
    'export_ready /film: Export ready.',
  ]);

  // Two entries, the ended run and the export, move to the new folder together. Looking there
  // clears both, and moving `/asleep` without a new place removes the last, so the count ends at
  // 0.
  notices.moved('/film', '/moved');
  expect(['/film', '/moved', '/seen', '/asleep'].map(notices.has)).toEqual([false, true, false, true]);
  looksAt = '/moved';
  notices.seen(looksAt);
  notices.moved('/asleep');
  expect(notices.count()).toBe(0);
});
