import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState, needsPerson } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

export type RollUp = 'needs' | 'working' | 'queued' | 'failed' | 'done';

interface Looked {
  /** When the person last had the project before them. */
  seen: Epoch;
  /** They have it now. */
  current?: boolean;
  /** They do not want to hear of it for a while. */
  quiet?: boolean;
}

/** What a project's runs add up to in one word; nothing once the person has seen how they ended. */
export function runRollUp(
  jobs: readonly AgentJob[],
  { seen, current = false, quiet = false }: Looked,
): RollUp | undefined {
  const states = jobs.map(jobState);
  if (states.includes('asking')) return 'needs';
  const unseen = jobs
    .filter((job) => !isLive(job) && (job.endedAt ?? 0) > seen)
    .sort((one, other) => (other.endedAt ?? 0) - (one.endedAt ?? 0));
  const shown = current ? [] : unseen;
  // What an earlier answer offered is no question any more while the next one is on its way.
  const asks =
    !states.includes('working') && !states.includes('queued') && unseen.some((job) => needsPerson(job, true));
  const failed = shown.some((job) => jobState(job) === 'failed' && !job.dismissed);
  if (asks && !quiet) return 'needs';
  if (failed && !quiet) return 'failed';
  if (states.includes('working')) return 'working';
  if (states.includes('queued')) return 'queued';
  if ((asks || failed) && quiet) return undefined;
  return shown.length > 0 ? 'done' : undefined;
}
