import { cleanLine } from '@vantora/runs/cleanWords.ts';
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { needsPerson } from '@vantora/studio-contracts/runs/jobState.ts';

const cut = (text: string) => (text.length > 140 ? `${text.slice(0, 139).trimEnd()}…` : text);
const firstLine = (text = '') => cleanLine(text, 140);

/** What an agent waits to hear, for a person who looks elsewhere. */
export const questionOf = ({ question }: JobFacts): string =>
  cut(question?.items[0]?.question ?? 'Your agent asks for a permission.');

/** How a run has ended, in the agent's own words where it has any. */
export function endOf(job: JobFacts): { kind: 'run_problem' | 'run_needs_you' | 'run_ready'; body: string } {
  if (job.status === 'failed') return { kind: 'run_problem', body: job.failure?.message ?? 'The agent hit a problem.' };
  if (needsPerson(job, false))
    return { kind: 'run_needs_you', body: firstLine(job.message) || 'Your agent needs you.' };
  return { kind: 'run_ready', body: firstLine(job.message) || 'Your agent is done.' };
}
