/*
 * Lets folders take dragged ideas and files what is dropped. One `over` serves the folders of a
 * hook call, so one at a time is marked. A drop goes through droppedIdea to the desktop side, and
 * the answer decides the words and the way back.
 */
import { useState, type DragEvent } from 'react';
import { track } from '../../frame/reports.ts';
import { tellFailure, tellWithUndo } from '../saving.ts';
import { carriesIdea, droppedIdea } from './draggedIdea.ts';

async function put(event: DragEvent, folder: string, source: string | null) {
  const what = droppedIdea(event);
  if (!what) return;
  try {
    // Both null and "" become undefined, as neither names a folder to take the idea from.
    const filed = await desktop.inspirations.file(what, folder, source || undefined);
    if (!filed) return;
    const { id, title, was } = filed;
    track('inspiration_added_to_folder:drag');
    if (!was) track('inspiration_saved:library');
    // `was` missing means the idea is new to the saved ones, so Undo removes it. An empty list
    // still counts as there, and Undo sets it again.
    const verb = !was ? 'Saved' : source ? 'Moved' : 'Added';
    tellWithUndo(`${verb} “${title}” to ${folder}`, () =>
      was ? desktop.inspirations.setFolders(id, was) : desktop.inspirations.remove(id),
    );
  } catch (failure) {
    tellFailure(failure, "Couldn't move that inspiration");
  }
}

/** Makes folders of what takes saved ideas, and those of the library. `source`: the folder that the page has open. */
export function useFolderDrop(source: string | null) {
  const [over, setOver] = useState<string | null>(null);
  return {
    over,
    target: (folder: string) => ({
      onDragOver(event: DragEvent) {
        if (!carriesIdea(event)) return;
        // Without this the browser refuses the drop.
        event.preventDefault();
        setOver(folder);
      },
      onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
        // Passing onto a child of the target fires a leave too.
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(null);
      },
      onDrop(event: DragEvent) {
        setOver(null);
        if (!carriesIdea(event)) return;
        event.preventDefault();
        event.stopPropagation();
        void put(event, folder, source);
      },
    }),
  };
}
