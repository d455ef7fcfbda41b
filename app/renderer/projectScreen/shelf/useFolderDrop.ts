/*
 * Turns drag events on a surrounding area into one hovered folder and, on a drop, one call of
 * `move`. The events bubble up to the area, which looks for the nearest marked folder above their
 * target. Hovering also starts a timer that opens the folder, and every change of folder or end of
 * the drag cancels it.
 */
import { parseShelfMove, SHELF_MOVE_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type DragEvent } from 'react';

/** Milliseconds after which a closed folder opens below what is dragged. */
const OPENS_AFTER = 600;

interface DropParts {
  project: Folder;
  openFolder: (path: ProjectPath) => void;
  move: (path: ProjectPath, target: ProjectPath, isFolder: boolean) => void;
}

/** Folders take what is dragged onto them; each names itself by `data-media-folder`. */
export function useFolderDrop({ move, openFolder, project }: DropParts) {
  const [over, setOver] = useState<ProjectPath | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function pointAt(folder: ProjectPath | null) {
    // Drag-over fires again and again over the same folder; going on here would restart the timer
    // each time, and the folder would never open.
    if (folder === over) return;
    clearTimeout(timer.current);
    if (folder) timer.current = setTimeout(() => openFolder(folder), OPENS_AFTER);
    setOver(folder);
  }
  const folderAt = ({ target }: DragEvent) =>
    (target as Element).closest<HTMLElement>('[data-media-folder]')?.dataset.mediaFolder ?? null;
  const isMove = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(SHELF_MOVE_DRAG);

  return {
    /** The folder below the pointer. */
    over,
    area: {
      onDragOver(event: DragEvent) {
        if (!isMove(event)) return;
        event.stopPropagation();
        const folder = folderAt(event);
        pointAt(folder);
        // Without `preventDefault` the browser allows no drop at this place.
        if (folder === null) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'move';
      },
      onDrop(event: DragEvent) {
        if (!isMove(event)) return;
        event.preventDefault();
        event.stopPropagation();
        const folder = folderAt(event);
        pointAt(null);
        // Browsers give out the dragged data only on the drop; until then just its types can be
        // seen.
        const moved = parseShelfMove(event.dataTransfer.getData(SHELF_MOVE_DRAG));
        if (folder !== null && moved?.project === project) move(moved.path, folder, moved.folder);
      },
      onDragEnd: () => pointAt(null),
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // Leaving for a child of the area fires this too. Outside the window `relatedTarget` can
        // be null, which counts as having left.
        if (!currentTarget.contains(relatedTarget as Node | null)) pointAt(null);
      },
    },
  };
}
