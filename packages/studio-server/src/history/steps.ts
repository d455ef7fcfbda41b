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
export function pointBefore({ steps }: Pick<StepLog, 'steps'>, id: string): string {
  return steps[steps.findIndex((step) => step.id === id) - 1]?.id ?? historyStart;
}

/** Steps to bring back together, and the step that took them out. */
export interface Redoable {
  ids: string[];
  by: string;
}

interface Move {
  took: string[];
  gave: string[];
}

export interface Standing {
  /** The changes that are in effect, in the order of the log. */
  stands: Set<string>;
  /** What redo brings back; the last one first. */
  redoable: Redoable[];
  /** What each undo, redo and return to an earlier point did to the changes. */
  moves: Map<string, Move>;
}

/**
 * Which changes stand. A return to an earlier point takes out every later change, as undoing them one by one would.
 * What was taken out can be brought back until the person makes a new change, or anyone changes the same files.
 */
export function standingOf(steps: readonly HistoryStep[]): Standing {
  const order = new Map(steps.map(({ id }, at) => [id, at]));
  const inOrder = (ids: Iterable<string>) => [...ids].toSorted((a, b) => order.get(a)! - order.get(b)!);
  const moves: Standing['moves'] = new Map();
  const stands = new Set<string>();
  /** What stood at the points that later steps return to. */
  const stoodAt = new Map(steps.map(({ restoredTo }) => [restoredTo, new Set<string>()]));
  let redoable: Redoable[] = [];

  const moveOf = (step: HistoryStep): Move | undefined => {
    const { undoes, alsoUndoes = [], redoes, restoredTo } = step;
    if (restoredTo !== undefined) {
      const then = stoodAt.get(restoredTo)!;
      return { took: [...stands].filter((id) => !then.has(id)), gave: [...then].filter((id) => !stands.has(id)) };
    }
    if (redoes) return { took: [], gave: redoes.filter((id) => order.has(id)) };
    // The undo of a step that is no longer kept counts as a change of its own.
    if (undoes === undefined || !order.has(undoes)) return undefined;
    const back = moves.get(undoes);
    return back ? { took: back.gave, gave: back.took } : { took: [undoes, ...alsoUndoes], gave: [] };
  };

  function follow(step: HistoryStep): void {
    const move = moveOf(step);
    if (!move) {
      stands.add(step.id);
      const files = new Set(step.files.map(({ path }) => path));
      const touches = (id: string) => steps[order.get(id)!]!.files.some(({ path }) => files.has(path));
      redoable = step.who.kind === 'person' ? [] : redoable.filter(({ ids }) => !ids.some(touches));
      return;
    }
    const took = inOrder(move.took);
    moves.set(step.id, { ...move, took });
    const gave = new Set(move.gave);
    for (const id of gave) stands.add(id);
    for (const id of took) stands.delete(id);
    redoable = redoable.filter(({ ids }) => !ids.some((id) => gave.has(id)));
    const groups = step.restoredTo === undefined ? [took] : took.toReversed().map((id) => [id]);
    for (const ids of groups) if (ids.length) redoable.push({ ids, by: step.id });
  }

  for (const step of steps) {
    follow(step);
    if (stoodAt.has(step.id)) stoodAt.set(step.id, new Set(stands));
  }
  return { stands: new Set(inOrder(stands)), redoable, moves };
}

/** Changes that do not stand, and moves that were themselves taken back. */
export function undoneSteps(steps: readonly HistoryStep[]): Set<string> {
  const { stands, moves } = standingOf(steps);
  const isUndone = (id: string) => {
    const move = moves.get(id);
    return move ? move.took.length > 0 && move.took.every((step) => stands.has(step)) : !stands.has(id);
  };
  return new Set(steps.map(({ id }) => id).filter(isUndone));
}

/** The changes that undo takes back next: the last one, or what an agent's turn wrote without a break. */
export function nextUndo(steps: readonly HistoryStep[]): string[] {
  const { stands } = standingOf(steps);
  const standing = steps.filter(({ id }) => stands.has(id)).toReversed();
  const other = standing.findIndex(({ turn }) => turn === undefined || turn !== standing[0]!.turn);
  return standing.slice(0, Math.max(1, other < 0 ? standing.length : other)).map(({ id }) => id);
}

export const nextRedo = (steps: readonly HistoryStep[]): Redoable | undefined => standingOf(steps).redoable.at(-1);
