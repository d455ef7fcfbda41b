import { useState, type DragEvent } from 'react';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { addFrameFiles } from './frameRow.ts';
import type { BoardFrame } from './readBoard.ts';

const hasFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes('Files');

/** Files that are dropped on a picture of the board go with it into the next request. */
export function useFrameDrop(frame: BoardFrame) {
  const film = useFilm();
  const [over, setOver] = useState(false);
  return {
    'data-drop-over': over || undefined,
    onDragOver(event: DragEvent) {
      if (!hasFiles(event)) return;
      event.preventDefault();
      // Else the stage would take them into the film.
      event.stopPropagation();
      event.dataTransfer.dropEffect = 'copy';
      setOver(true);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      setOver(false);
      if (!hasFiles(event)) return;
      event.preventDefault();
      event.stopPropagation();
      addFrameFiles(film, frame, [...event.dataTransfer.files]).catch((failure: unknown) =>
        noticeChannel('agent').showNotice(failureSentence(failure, 'Could not add that file'), 'error'),
      );
    },
  };
}
