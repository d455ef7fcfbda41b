/*
 * Checks who hears of a finished creation that an agent ordered without waiting for it, and that
 * nobody is told twice. The stubs write each message into `heard`, marked by its way: a note to a
 * working agent, a new turn, or a word to whoever is next in the chat. The first table drives
 * `expect` and `follow`, the second `resumed`.
 */
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { createLateCreations } from './lateCreations.ts';

const project = '/films/ferry';
const row: CreationRow = {
  ...{ id: 'clip', via: 'tool', state: 'done', files: [{ path: 'assets/clip.mp4' }], message: null, need: null },
  ...{ input: { kind: 'video', prompt: 'Gulls' }, createdAt: 0 },
};

test.each<{ why: string; change?: Partial<AgentJob>; knows?: 'isAsked' | 'isKnown'; told: string[] }>([
  { why: 'who ended the turn meanwhile goes on', told: ['turn'] },
  { why: 'who is still at work hears of it at once', change: { status: 'running' }, told: ['note'] },
  { why: 'who waits for it again is told there', change: { status: 'running' }, knows: 'isAsked', told: [] },
  { why: 'who broke off that wait as well goes on', knows: 'isAsked', told: ['turn'] },
  { why: 'who has asked again knows it', knows: 'isKnown', told: [] },
  { why: 'a stopped request leaves it to the next one', change: { status: 'cancelled' }, told: ['next'] },
])('$why', async ({ change, knows, told }) => {
  const heard: [way: string, what: unknown][] = [];
  const late = createLateCreations({
    controls: {
      // `push` returns the new length, so `> 0` is true and the stub reports the note as
      // delivered.
      tell: (_job, note) => heard.push(['note', note]) > 0,
      tellChat: (_chat, note) => void heard.push(['next', note]),
    },
    creations: { settled: async () => row },
    notices: { paidResult: (_project, { files }) => heard.push(['turn', files]) > 0 },
    jobOf: async () => undefined,
  });
  late.expect('clip', { job: 'run', project });
  // Runs before the lookup begun by `expect` has come back. `isAsked` swaps the order for an equal
  // copy, so the check by identity fails and no note goes out, yet `follow` still finds the order
  // by its job.
  if (knows) late[knows]('clip');
  late.follow({ id: 'run', kind: 'run', status: 'done', sessionId: 'session', ...change } as AgentJob);
  // Lets the pending promise callbacks finish first, as `follow` does not return what it starts.
  await new Promise(setImmediate);
  expect(heard.map(([way]) => way)).toEqual(told);
  // Looks at the content too: whichever way was taken, the message must name the made file.
  expect(JSON.stringify(heard)).toContain(told.length > 0 ? 'assets/clip.mp4' : '[]');
});

test.each([
  { why: 'an agent is told what it had ordered before the app was closed', asksAgain: false, told: ['run'] },
  { why: 'one that goes on and has asked again knows it', asksAgain: true, told: [] },
])('$why', async ({ asksAgain, told }) => {
  const heard: unknown[] = [];
  const job = { id: 'run', kind: 'run', status: 'done', sessionId: 'session' } as AgentJob;
  const late = createLateCreations({
    controls: { tell: () => false, tellChat() {} },
    creations: {
      async settled() {
        // Stands for an agent that asks again while `resumed` is waiting. The order is gone when
        // the wait ends, so no turn is started.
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
