import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useEffect } from 'react';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { signedInAt } from '../../composer/connect/signIns.ts';
import { resendAs } from '../../composer/send/resend.ts';

/** Whoever signs in later than this has forgotten what they asked for. */
const patienceMs = 10 * 60_000;
const resent = new Set<string>();

/** A press and the sign-in that it led to are one wish. */
export async function resendOnce(job: AgentJob): Promise<void> {
  if (resent.has(job.id)) return;
  resent.add(job.id);
  const run = await resendAs(job, undefined, { signInRetried: true });
  // What did not get through can be sent with the next press.
  if (run === undefined) resent.delete(job.id);
}

/**
 * A request that failed for want of a sign-in goes again once the agent has one, wherever that was done: also on another
 * page, before the chat is shown again. It needs no frames: the window is hidden while the person is in their browser.
 */
export function useRetryAfterSignIn(job: AgentJob, isOpen: boolean): void {
  const waits = isOpen && job.failure?.kind === 'signed-out' && !job.signInRetried && !job.shipped;
  useEffect(() => {
    if (!waits) return;
    let isTried = false;
    const look = () => {
      const endedAt = job.endedAt ?? 0;
      if (isTried || signedInAt(job.engine) <= endedAt || Date.now() >= endedAt + patienceMs) return;
      isTried = true;
      void resendOnce(job);
    };
    look();
    return useAgentChoice.subscribe(look);
  }, [job, waits]);
}
