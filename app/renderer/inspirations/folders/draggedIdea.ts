import type { NewInspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { INSPIRATION_DRAG, MOMENT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { DragEvent } from 'react';
import { savingOf } from '../saving.ts';

/** The moment that is being dragged in this window: a drag carries only its id. */
let dragged: { id: string; save: NewInspiration } | undefined;

/** For what can be dragged onto a folder of the saved ones. */
export function dragSource(what: { saved: string } | { moment: NonNullable<NewInspiration['moment']> }) {
  return {
    draggable: true,
    onDragStart({ dataTransfer }: DragEvent) {
      dataTransfer.effectAllowed = 'copyMove';
      if ('saved' in what) return dataTransfer.setData(INSPIRATION_DRAG, what.saved);
      dragged = { id: what.moment.id, save: savingOf(what) };
      dataTransfer.setData(MOMENT_DRAG, what.moment.id);
    },
    onDragEnd: () => {
      dragged = undefined;
    },
  };
}

export const carriesIdea = ({ dataTransfer: { types } }: DragEvent): boolean =>
  types.includes(INSPIRATION_DRAG) || types.includes(MOMENT_DRAG);

/** Nothing for a moment of another window, of which this one knows no more than the id. */
export function droppedIdea({ dataTransfer }: DragEvent): { id: string } | { save: NewInspiration } | undefined {
  const id = dataTransfer.getData(INSPIRATION_DRAG);
  if (id) return { id };
  const moment = dataTransfer.getData(MOMENT_DRAG);
  return moment && dragged?.id === moment ? { save: dragged.save } : undefined;
}
