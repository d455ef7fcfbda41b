import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

/** The point before the first step: the project as it was when its history began. */
export const historyStart = 'start';

export type Writer = HistoryStep['who'];
export const PERSON: Writer = { kind: 'person' };
export const OUTSIDE: Writer = { kind: 'outside' };

/** Files by path, each with the hash of its content. */
export type Manifest = Map<ProjectPath, string>;

export interface StepLog {
  baseline: Manifest;
  steps: HistoryStep[];
}

/** Nothing for a point that is not kept. */
export function stateAt({ baseline, steps }: StepLog, point: string): Manifest | undefined {
  const at = steps.findIndex(({ id }) => id === point);
  if (at < 0 && point !== historyStart) return undefined;
  const state = new Map(baseline);
  for (const { files } of steps.slice(0, at + 1))
    for (const { path, after } of files) {
      if (after === null) state.delete(path);
      else state.set(path, after);
    }
  return state;
}

/** The point before a step. */
export function pointBefore({ steps }: StepLog, id: string): string {
  return steps[steps.findIndex((step) => step.id === id) - 1]?.id ?? historyStart;
}

/** Steps that a later step, itself in effect, took back. */
export function undoneSteps(steps: readonly HistoryStep[]): Set<string> {
  const undone = new Set<string>();
  for (const { id, undoes, alsoUndoes = [] } of steps.toReversed())
    if (undoes !== undefined && !undone.has(id)) for (const step of [undoes, ...alsoUndoes]) undone.add(step);
  return undone;
}

/** What a step is to the person: a change, the undo of one, or the redo of an undo. */
export function kindOf(step: HistoryStep, steps: readonly HistoryStep[]): 'change' | 'undo' | 'redo' {
  if (step.undoes === undefined) return 'change';
  const undone = steps.find(({ id }) => id === step.undoes);
  return undone && kindOf(undone, steps) === 'undo' ? 'redo' : 'undo';
}

/**
 * The step that undo or redo takes next. Undo takes the last change that stands; redo takes back the last undo that
 * stands, until the person makes a new change, or anyone changes the same files.
 */
export function nextStep(steps: readonly HistoryStep[], direction: 'undo' | 'redo'): HistoryStep | undefined {
  const undone = undoneSteps(steps);
  const changedSince = new Set<ProjectPath>();
  for (const step of steps.toReversed()) {
    if (undone.has(step.id)) continue;
    const kind = kindOf(step, steps);
    if (direction === 'undo') {
      if (kind === 'change') return step;
      continue;
    }
    if (kind === 'undo') return step.files.some(({ path }) => changedSince.has(path)) ? undefined : step;
    if (kind === 'redo') continue;
    if (step.who.kind === 'person') return undefined;
    for (const { path } of step.files) changedSince.add(path);
  }
  return undefined;
}
