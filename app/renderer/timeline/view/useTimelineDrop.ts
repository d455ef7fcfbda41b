import type { DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { RowGeometry } from '../model/rowGeometry.ts';
import { snappedTimeAt } from './clipGestures.ts';
import { endDrag, showDrag } from './dragPreview.ts';

/** Media from the shelf, and files from the computer, become clips where they are dropped. */
export function useTimelineDrop(geometry: RowGeometry) {
  const film = useFilm();
  const takes = ({ dataTransfer }: DragEvent) => isMediaDrag(dataTransfer) || dataTransfer.types.includes('Files');

  const placeOf = (event: DragEvent) => {
    const { top } = document.querySelector('[data-timeline-rows]')!.getBoundingClientRect();
    return {
      start: snappedTimeAt(event, film),
      track: Math.floor(geometry.getRowFromY(event.clientY - top)),
    };
  };

  return {
    onDragOver(event: DragEvent) {
      if (!takes(event)) return;
      event.preventDefault();
      const { start, track } = placeOf(event);
      showDrag({ snapTime: start, row: track });
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) endDrag();
    },
    onDrop(event: DragEvent) {
      endDrag();
      if (!takes(event)) return;
      event.preventDefault();
      const place = placeOf(event);
      const media = readMediaDragList(event.dataTransfer);
      if (media.length) void film.edits.onMediaDrop(media, place);
      else void film.edits.onFileDrop([...event.dataTransfer.files], place);
    },
  };
}
