import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { withoutMarks } from '../references/promptReference.ts';
import { putBack, type Draft } from './draftStore.ts';

/** A request as it stood in the box. Only what the box itself has sent holds pills. */
export function asWritten({ ask, instruction, sent }: AgentJob): Pick<Draft, 'words' | 'rows'> {
  return {
    words: sent?.words ?? withoutMarks(ask ?? instruction),
    rows: (sent?.rows ?? []).map((row) => ({ ...row, id: crypto.randomUUID() })),
  };
}

/** A request that has not begun: the person gets it back into the box. */
export async function takeBack(job: AgentJob): Promise<void> {
  // It may have begun meanwhile.
  if (await desktop.agent.unqueue(job.id)) putBack(job.projectPath, asWritten(job));
}
