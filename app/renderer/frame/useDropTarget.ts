import { useState, type DragEvent } from 'react';

interface DropTarget {
  takes: (event: DragEvent) => boolean;
  drop: (data: DataTransfer) => void;
}

/** What it takes is no longer offered to what lies around it: the stage would lay files in the film. */
export function useDropTarget({ drop, takes }: DropTarget) {
  const [over, setOver] = useState(false);
  function accept(event: DragEvent) {
    if (!takes(event)) return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  }
  return {
    over,
    target: {
      'data-drop-over': over || undefined,
      onDragOver(event: DragEvent) {
        if (!accept(event)) return;
        event.dataTransfer.dropEffect = 'copy';
        setOver(true);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      },
      onDrop(event: DragEvent) {
        setOver(false);
        if (accept(event)) drop(event.dataTransfer);
      },
    },
  };
}
