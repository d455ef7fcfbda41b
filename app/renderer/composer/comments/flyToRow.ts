import { create } from 'zustand';
import { flyTo } from '../flyTo.ts';

/** The ids of the rows that are on their way into the list. */
export const useFlights = create<{ flying: string[] }>(() => ({ flying: [] }));

/** What was added on the picture goes to its line beside the message. */
export function flyToRow(box: HTMLElement, rowId: string): void {
  const ghost = flyTo(box, () => document.querySelector(`[data-edit-row="${CSS.escape(rowId)}"]`), {
    over: () => document.querySelector('[data-stage]') ?? document.body,
    onLand: () => useFlights.setState(({ flying }) => ({ flying: flying.filter((id) => id !== rowId) })),
  });
  if (!ghost) return;
  Object.assign(ghost.dataset, { stageFlight: rowId, closesOnEscape: 'anywhere' });
  delete ghost.dataset.commentBox;
  useFlights.setState(({ flying }) => ({ flying: [...flying, rowId] }));
}
