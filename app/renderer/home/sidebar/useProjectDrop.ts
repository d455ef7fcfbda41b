/*
 * Lets an element accept dragged projects: it tracks whether one is over it, can call `onRest`
 * after a while, and hands the dropped path to `onDrop`.
 */
import { PROJECT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type DragEvent } from 'react';

const springMs = 600;

/** Takes a project that is dragged onto an element, and nothing else. `onRest`: the drag stays over it for a while. */
export function useProjectDrop(onDrop: (path: Folder) => void, onRest?: () => void) {
  const [isOver, setOver] = useState(false);
  const spring = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(spring.current), []);

  const carriesProject = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(PROJECT_DRAG);
  const leave = () => {
    clearTimeout(spring.current);
    setOver(false);
  };
  return {
    isOver,
    target: {
      onDragEnter(event: DragEvent<HTMLElement>) {
        // Entering a child fires this again; the check keeps a second timer from starting.
        if (!carriesProject(event) || isOver) return;
        setOver(true);
        if (onRest) spring.current = setTimeout(onRest, springMs);
      },
      onDragOver(event: DragEvent<HTMLElement>) {
        if (!carriesProject(event)) return;
        // Browsers refuse a drop where `dragover` is not cancelled.
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      },
      onDragLeave(event: DragEvent<HTMLElement>) {
        // Also fires when the drag moves onto a child, which is no real leaving.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) leave();
      },
      onDrop(event: DragEvent<HTMLElement>) {
        if (!carriesProject(event)) return;
        event.preventDefault();
        // Stops the timer, so that `onRest` cannot run after the drop.
        leave();
        onDrop(event.dataTransfer.getData(PROJECT_DRAG));
      },
    },
  };
}
