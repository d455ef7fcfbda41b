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
  /**
   * The changes that are in effect, in the order of the log. Among them are moves that went over later changes: only once
   * these are taken back do the files hold again what the last change left.
   */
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
  const changesOf = new Map<ProjectPath, { id: string; before: string | null; after: string | null }[]>();
  for (const { id, files } of steps)
    for (const { path, before, after } of files) {
      const known = changesOf.get(path);
      if (known) known.push({ id, before, after });
      else changesOf.set(path, [{ id, before, after }]);
    }
  /** What stood at the points that later steps return to. */
  const stoodAt = new Map(steps.map(({ restoredTo }) => [restoredTo, new Set<string>()]));
  let redoable: Redoable[] = [];

  const moveOf = (step: HistoryStep): Move | undefined => {
    const { undoes, alsoUndoes = [], redoes, restoredTo } = step;
    if (restoredTo !== undefined) {
      const then = stoodAt.get(restoredTo)!;
      return { took: [...stands].filter((id) => !then.has(id)), gave: [...then].filter((id) => !stands.has(id)) };
    }
    if (redoes) {
      const again = redoes.flatMap((id) => moves.get(id) ?? []);
      const gave = [...redoes.filter((id) => order.has(id)), ...again.flatMap((move) => move.gave)];
      return { took: again.flatMap((move) => move.took), gave };
    }
    // The undo of a step that is no longer kept counts as a change of its own.
    if (undoes === undefined || !order.has(undoes)) return undefined;
    const back = moves.get(undoes);
    if (!back) return { took: [undoes, ...alsoUndoes], gave: [] };
    return { took: [...back.gave, ...(stands.has(undoes) ? [undoes] : [])], gave: back.took };
  };

  /** What undos have left because a page named it. */
  const kept = new Map<ProjectPath, string>();
  const lastOf = (path: ProjectPath) => changesOf.get(path)!.findLast(({ id }) => stands.has(id));
  /** Whether the changes that stand lead to what the step has left. `lasts`: those that stood last before it. */
  const isExplained = ({ files }: HistoryStep, lasts: ReturnType<typeof lastOf>[]) =>
    files.every(({ path, after }, at) => {
      const [last, was] = [lastOf(path), lasts[at]];
      const isTakenBack = was && !stands.has(was.id) && was.before === after;
      return (
        isTakenBack || after === kept.get(path) || after === (last ?? { after: changesOf.get(path)![0]!.before }).after
      );
    });

  function change({ id, files: changed, who }: HistoryStep): void {
    stands.add(id);
    const files = new Set(changed.map(({ path }) => path));
    const touches = (other: string) => steps[order.get(other)!]!.files.some(({ path }) => files.has(path));
    redoable = who.kind === 'person' ? [] : redoable.filter(({ ids }) => !ids.some(touches));
  }

  function follow(step: HistoryStep): void {
    const move = moveOf(step);
    if (!move) return change(step);
    const { undoes, redoes, restoredTo } = step;
    const took = inOrder(move.took);
    const isWhole = undoes !== undefined && stands.has(undoes) && moves.has(undoes);
    const lasts = step.files.map(({ path }) => lastOf(path));
    moves.set(step.id, { ...move, took });
    const gave = new Set(move.gave);
    for (const id of gave) stands.add(id);
    for (const id of took) stands.delete(id);
    for (const [path, hash] of Object.entries(step.keptInPlace ?? {})) kept.set(path, hash);
    if (restoredTo === undefined && !isExplained(step, lasts)) return change(step);
    redoable = redoable.filter(({ ids }) => !ids.some((id) => gave.has(id)));
    const groups = restoredTo !== undefined ? took.toReversed().map((id) => [id]) : isWhole ? [[undoes]] : [took];
    for (const ids of redoes ? [] : groups) if (ids.length) redoable.push({ ids, by: step.id });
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
