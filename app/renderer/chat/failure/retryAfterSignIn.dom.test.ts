/*
 * Covers both guards of a resend after sign-in: the hook's window of time, and resendOnce's memory
 * of what was sent. A fake run counts the requests that really go out.
 */
import { renderHook } from '@testing-library/react';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, onTestFinished, test, vi } from 'vitest';
import { keepEngines, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { resendOnce, useRetryAfterSignIn } from './retryAfterSignIn.ts';

// The sign-in happens during the test, so endedAgo places the failure around it: a minute before
// passes, -1 puts the end just after now, and 20 minutes exceeds the limit of ten.
test.each([
  { why: 'goes again, though the sign-in was made on another page', endedAgo: 60_000, sent: 1 },
  { why: 'stays when that was long before it failed', endedAgo: -1, sent: 0 },
  { why: 'stays when it has waited too long', endedAgo: 20 * 60_000, sent: 0 },
])('a request that failed signed out $why', async ({ endedAgo, sent }) => {
  const run = vi.fn(async () => 'job');
  fakeDesktop({ agent: { run } });
  const [ready] = useAgentChoice.getState().engines;
  // Two lists in this order, signed out and then ready, make the change that counts as a sign-in.
  keepEngines([{ ...ready!, lastRunSignedOut: true }]);
  keepEngines([ready!]);
  const failure = { kind: 'signed-out', engine: 'claude', message: '' };
  // The id differs per case because sent ids are remembered for the whole module.
  const facts = { id: `job-${endedAgo}`, projectPath: '/film', engine: 'claude', instruction: 'slower', failure };
  const job = { ...facts, endedAt: Date.now() - endedAgo } as unknown as AgentJob;
  const { unmount } = renderHook(() => useRetryAfterSignIn(job, true));
  onTestFinished(unmount);
  // Lets pending promises finish before the calls are counted.
  await new Promise((done) => setTimeout(done));
  expect(run).toHaveBeenCalledTimes(sent);
});

test('one that did not get through can be sent again, and then no more', async () => {
  const run = vi.fn(async () => 'job').mockRejectedValueOnce(new Error('The disk is full.'));
  fakeDesktop({ agent: { run } });
  const job = { id: 'refused', projectPath: '/film', engine: 'claude', instruction: 'slower' } as unknown as AgentJob;
  // The first press is rejected and its id forgotten, the second gets through, and the third stops
  // early: 1, 2, 2 calls.
  for (const press of [1, 2, 2]) {
    await resendOnce(job);
    expect(run).toHaveBeenCalledTimes(press);
  }
});
