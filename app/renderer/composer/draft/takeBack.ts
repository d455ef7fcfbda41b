import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { putBack } from './draftStore.ts';

/** A request that has not begun: the person gets it back into the box. */
export async function takeBack({ ask, id, instruction, projectPath, sent }: AgentJob): Promise<void> {
  // It may have begun meanwhile.
  if (!(await desktop.agent.unqueue(id))) return;
  const rows = (sent?.rows ?? []).map((row) => ({ ...row, id: crypto.randomUUID() }));
  putBack(projectPath, { words: sent?.words ?? ask ?? instruction, rows });
}
