import type { LogEntry, PaidItem } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { JobTable } from './jobTable.ts';

/** Of what is told of an order beside its price. */
const longestHow = 120;

/** Adds what a request has bought to the one entry of its log that says what it has used. Each order counts once. */
export function noteSpent(
  table: Pick<JobTable, 'find' | 'keep' | 'publish'>,
  jobId: string,
  { how, ...item }: PaidItem & { id: string; credits: number },
): void {
  const job = table.find(jobId);
  if (!job) return;
  // In its place: corrections are told by how long the log was.
  const place = job.log.findIndex(({ kind }) => kind === 'credits');
  const before = job.log[place];
  const { paid = [], used } = before?.kind === 'credits' ? before : { used: 0 };
  if (paid.some(({ id }) => id === item.id)) return;
  const bought = { ...item, ...(how && { how: how.slice(0, longestHow) }) };
  const entry: LogEntry = { kind: 'credits', at: Date.now(), used: used + item.credits, paid: [...paid, bought] };
  if (before) job.log[place] = entry;
  else job.log.push(entry);
  table.keep(job);
  table.publish(job);
}
