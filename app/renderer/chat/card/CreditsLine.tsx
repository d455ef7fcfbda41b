import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { creditsOf } from '../model/credits.ts';
import { useRuns } from '../runs/runList.ts';

/** What the chat has used up to this run. */
export function CreditsLine({ job }: { job: AgentJob }) {
  const own = creditsOf(job);
  const before = useRuns(({ runs }) =>
    own === undefined
      ? 0
      : [...runs.values()]
          .filter(
            ({ chatStart, kind, startedAt }) =>
              kind === 'run' && chatStart?.id === job.chatStart?.id && startedAt < job.startedAt,
          )
          .reduce((sum, run) => sum + (creditsOf(run) ?? 0), 0),
  );
  if (own === undefined) return null;
  return (
    <span role="status" data-credits-line className="figures pl-2 text-tool text-ink-3">
      This chat used {(before + own).toLocaleString('en-US')} credits
    </span>
  );
}
