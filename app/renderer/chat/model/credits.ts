import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';

/** Credits that a run has used: its last reading counts, of equal times the later entry. */
export function creditsOf({ log }: Pick<AgentJob, 'log'>): number | undefined {
  let last: { at: number; used: number } | undefined;
  for (const entry of log) {
    if (entry.kind === 'credits' && (entry.at ?? 0) >= (last?.at ?? 0)) last = { at: entry.at ?? 0, used: entry.used };
  }
  return last?.used;
}
