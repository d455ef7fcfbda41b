import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { checkAgents, useAgentChoice } from '../agents/agentChoice.ts';
import { resend } from './resend.ts';

/** Milliseconds after which a request is no longer sent again behind the person's back. */
const longestWait = 10 * 60_000;

let waiting: AbortController | undefined;

/** The person is off to sign the agent in: once they are back and it is, the request goes again by itself. */
export function retryAfterSignIn(job: AgentJob): void {
  waiting?.abort();
  const mine = (waiting = new AbortController());
  const signal = AbortSignal.any([mine.signal, AbortSignal.timeout(longestWait)]);

  async function look() {
    await checkAgents();
    const isReady = useAgentChoice.getState().engines.some(({ id, state }) => id === job.engine && state === 'ready');
    if (!isReady || signal.aborted) return;
    mine.abort();
    await resend(job, job.engine);
  }
  window.addEventListener('focus', () => void look(), { signal });
}

/** The request was sent again by hand. */
export function stopWaitingForSignIn(): void {
  waiting?.abort();
}
