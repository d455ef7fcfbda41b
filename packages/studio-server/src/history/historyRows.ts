import { standingOf } from './steps.ts';
import type { HistoryRow, HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';

/** The one layer that all of a step's edits were about. */
function layerOf({ targets = [] }: HistoryStep): HistoryRow['layer'] {
  const layers = new Map<string, { id: string; name: string }>();
  for (const { file, vnaId, id, selector, selectorIndex, name = '' } of targets) {
    const place = selectorIndex === undefined ? '' : `[${selectorIndex}]`;
    const key = vnaId || id || (selector && selector + place);
    if (!key) return undefined;
    layers.set(`${file}\n${key}`, { id: key, name });
  }
  return layers.size === 1 ? [...layers.values()][0] : undefined;
}

/**
 * The changes of a project for the person's list, the oldest first. What undo, redo and a return to an earlier point did
 * is told by `out`: they are no changes of their own.
 */
export function historyRows(steps: readonly HistoryStep[]): HistoryRow[] {
  const { stands, moves } = standingOf(steps);
  const isTaken = (id: string) => !stands.has(id);
  // A return may also go forward, and leave out a part of what an earlier one took.
  const lastReturn = steps.findLast(
    ({ id, restoredTo }) => restoredTo !== undefined && moves.get(id)?.took.some(isTaken),
  );
  const wentBackBefore = lastReturn && moves.get(lastReturn.id)!.took.find(isTaken);
  return steps
    .filter(({ id }) => !moves.has(id))
    .map((step) => {
      const isOut = !stands.has(step.id);
      const layer = step.who.kind === 'person' ? layerOf(step) : undefined;
      return {
        ...step,
        label: step.label.split('\n')[0]!,
        undone: isOut,
        ...(isOut && { out: true }),
        ...(step.id === wentBackBefore && { wentBackBefore: true }),
        ...(step.who.kind === 'person' && { ownEdit: true }),
        ...(layer && { layer }),
      };
    });
}
