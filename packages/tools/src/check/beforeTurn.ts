import { historyStart, pointBefore } from '@vantora/studio-server/history/steps.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';

/** The point of the project's history at which a request's work began; nothing for one that is not kept. */
export function pointBeforeTurn(
  steps: readonly HistoryStep[],
  { historyEntryId, ranAt = Infinity }: Pick<AgentJob, 'historyEntryId' | 'ranAt'>,
): string | undefined {
  if (historyEntryId === undefined) {
    // At work: what it has written so far is a step only where the person wrote in between.
    const first = steps.find(({ startedAt, turn }) => turn !== undefined && startedAt >= ranAt);
    return first ? pointBefore({ steps: [...steps] }, first.id) : (steps.at(-1)?.id ?? historyStart);
  }
  const turn = steps.find(({ id }) => id === historyEntryId)?.turn;
  const first = steps.find((step) => step.id === historyEntryId || (turn !== undefined && step.turn === turn));
  return first && pointBefore({ steps: [...steps] }, first.id);
}
