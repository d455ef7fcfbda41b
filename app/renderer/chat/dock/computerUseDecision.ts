import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

export interface Permissions {
  accessibility: boolean;
  screen: boolean;
}

/** What the page has seen of a run. */
export interface RunRecord {
  /** The person has closed its card. */
  skipped?: true;
  offWhileWorking?: true;
  resent?: true;
}

type Run = Pick<AgentJob, 'status' | 'question' | 'kind' | 'endedAt' | 'computerRefusals'>;

export type Decision = 'off' | 'working' | 'resend' | 'manual';

const resendWithinMs = 10 * 60_000;

/** What the card says for the last run that used the computer; nothing where there is nothing to say. */
export function computerUseDecision(run: Run, granted: Permissions, seen: RunRecord, now: Epoch): Decision | undefined {
  if (!granted.accessibility || !granted.screen) return seen.skipped ? undefined : 'off';
  if (seen.resent || !seen.offWhileWorking) return undefined;
  if (isLive(run)) return 'working';
  // A run that was refused nothing has done its work: sent again, it would be paid and done twice.
  if (now - (run.endedAt ?? 0) > resendWithinMs || !run.computerRefusals) return undefined;
  return run.kind === 'run' ? 'resend' : 'manual';
}
