import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { create } from 'zustand';
import { useRuns } from '../../runs/runList.ts';

const none: readonly HistoryRow[] = [];

/** The changes of the project on the screen, the oldest first. */
export const useHistorySteps = create<{ steps: readonly HistoryRow[] }>(() => ({ steps: none }));

/** Why the project cannot be taken to another step now. */
export const useHistoryOff = (): string | null =>
  useRuns(({ runs }) => ([...runs.values()].some(isActive) ? 'Wait for this project’s run to finish.' : null));

/** Milliseconds between two readings: a drag tells of many changes. */
const pause = 300;

export function followHistorySteps(project: Folder): () => void {
  useHistorySteps.setState({ steps: none });
  let over = false;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  const read = () => {
    waiting = undefined;
    desktop.agent.historySteps(project).then(
      (steps) => !over && useHistorySteps.setState((known) => ({ steps: steady(steps, known.steps) })),
      (failure: unknown) => console.warn('[history]', failure),
    );
  };
  read();
  const stop = desktop.agent.onHistoryChanged(({ projectPath }) => {
    if (projectPath === project) waiting ??= setTimeout(read, pause);
  });
  return () => {
    over = true;
    clearTimeout(waiting);
    stop();
  };
}

/** Steps that stand as they stood keep their records, so that only the rows of the others are drawn anew. */
function steady(steps: readonly HistoryRow[], known: readonly HistoryRow[]): HistoryRow[] {
  const byId = new Map(known.map((step) => [step.id, step]));
  const facts = ['endedAt', 'label', 'out', 'wentBackBefore'] as const;
  return steps.map((step) => {
    const before = byId.get(step.id);
    return before && facts.every((fact) => before[fact] === step[fact]) ? before : step;
  });
}
