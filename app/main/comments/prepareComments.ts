import type { Prepared } from '@vantora/comments/comments.ts';
import type { NewJob } from '@vantora/runs/jobTable.ts';
import type { RunService } from '../runs/runService.ts';

type Sent = Pick<NewJob, 'attachments' | 'behind' | 'brandKit' | 'engine' | 'projectPath'>;

/** Comments pass the steps that every request passes. What those add to its words is a note beside the comments. */
export async function prepareComments(
  { prepare, table }: Pick<RunService, 'prepare' | 'table'>,
  sent: Sent,
): Promise<Prepared> {
  // They were sent with words that could not be made ready, and make no sense without them.
  const ahead = sent.behind === undefined ? undefined : table.find(sent.behind);
  if (ahead?.projectPath === sent.projectPath && ahead.ranAt === undefined && ahead.failure?.notTaken)
    return { failure: ahead.failure };
  const asked = { ...sent, kind: 'comment' as const, instruction: '' };
  const { attachments, inner, instruction, notTaken } = await prepare(asked);
  const note = [instruction.trim(), ...(inner?.notes ?? [])].filter(Boolean).join('\n\n');
  return notTaken ? { failure: notTaken } : { note, attachments };
}
