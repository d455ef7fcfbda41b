import type { DragEvent } from 'react';
import { useStart } from '../start/startStore.ts';
import { startWays } from './startWays.tsx';

const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');
const setDragging = (dragging: boolean) => {
  if (useStart.getState().dragging !== dragging) useStart.setState({ dragging });
};

/** Files may be dropped anywhere on Home: what they are dropped on takes them first, then the way to begin that is shown. */
export const homeDrag = {
  onDragOver: (event: DragEvent) => carriesFiles(event) && event.preventDefault(),
  // Also where the element below has it for itself.
  onDragOverCapture: (event: DragEvent) => carriesFiles(event) && setDragging(true),
  onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
    if (!currentTarget.contains(relatedTarget as Node | null)) setDragging(false);
  },
  onDropCapture: () => setDragging(false),
  // A drag may end without a word; the pointer moves only once it is over.
  onPointerMove: () => setDragging(false),
  onDrop(event: DragEvent) {
    if (!carriesFiles(event)) return;
    event.preventDefault();
    const { starting, way } = useStart.getState();
    if (!starting) (startWays.find(({ id }) => id === way) ?? startWays[0]!).takeDrop(event.dataTransfer);
  },
};
