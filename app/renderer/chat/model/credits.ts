import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { entriesOf, type Entry } from './runChanges.ts';

/** What a run has used: its last reading counts, of equal times the later entry. */
export function creditsOf({ log }: Pick<AgentJob, 'log'>): Entry<'credits'> | undefined {
  return entriesOf(log, 'credits')
    .sort((one, other) => (one.at ?? 0) - (other.at ?? 0))
    .at(-1);
}

/** What the earlier runs of its chat have used. */
export function creditsBefore(job: AgentJob, runs: Iterable<AgentJob>): number {
  return [...runs]
    .filter(
      ({ chatStart, kind, startedAt }) =>
        kind === 'run' && chatStart?.id === job.chatStart?.id && startedAt < job.startedAt,
    )
    .reduce((sum, run) => sum + (creditsOf(run)?.used ?? 0), 0);
}
