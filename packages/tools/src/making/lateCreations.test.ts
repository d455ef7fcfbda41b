import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { createLateCreations } from './lateCreations.ts';

const project = '/films/ferry';
const row: CreationRow = {
  ...{ id: 'clip', via: 'tool', state: 'done', files: [{ path: 'assets/clip.mp4' }], message: null, need: null },
  ...{ input: { kind: 'video', prompt: 'Gulls' }, createdAt: 0 },
};

test.each<{ why: string; change?: Partial<AgentJob>; knows?: boolean; told: number }>([
  { why: 'who ended the turn meanwhile is told', told: 1 },
  { why: 'who is still at work asks again', change: { status: 'running' }, told: 0 },
  { why: 'who has asked again knows it', knows: true, told: 0 },
  { why: 'a stopped request does not go on by itself', change: { status: 'cancelled' }, told: 0 },
])('$why', async ({ change, knows, told }) => {
  const heard: unknown[] = [];
  const late = createLateCreations({
    creations: { settled: async () => row },
    notices: { paidResult: (_project, result) => heard.push(result) > 0 },
    jobOf: async () => undefined,
  });
  late.expect('clip', { job: 'run', project });
  if (knows) late.isKnown('clip');
  late.follow({ id: 'run', kind: 'run', status: 'done', sessionId: 'session', ...change } as AgentJob);
  await new Promise(setImmediate);
  expect(heard).toEqual(Array.from({ length: told }, () => ({ runId: 'run', providerId: 'clip', files: row.files })));
});

test.each([
  { why: 'an agent is told what it had ordered before the app was closed', asksAgain: false, told: ['run'] },
  { why: 'one that goes on and has asked again knows it', asksAgain: true, told: [] },
])('$why', async ({ asksAgain, told }) => {
  const heard: unknown[] = [];
  const job = { id: 'run', kind: 'run', status: 'done', sessionId: 'session' } as AgentJob;
  const late = createLateCreations({
    creations: {
      async settled() {
        if (asksAgain) late.isKnown('clip');
        return row;
      },
    },
    notices: { paidResult: (_project, { runId }) => heard.push(runId) > 0 },
    jobOf: async () => job,
  });
  await late.resumed(project, { ...row, job: 'run' });
  expect(heard).toEqual(told);
});
