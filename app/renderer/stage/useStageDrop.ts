import { useState, type DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../frame/mediaDrag.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** Media dropped on the picture come into the film at the playhead. */
export function useStageDrop() {
  const { edits } = useFilm();
  const [over, setOver] = useState(false);
  const takes = ({ dataTransfer }: DragEvent) => isMediaDrag(dataTransfer) || dataTransfer.types.includes('Files');
  return {
    over,
    onDragOver(event: DragEvent) {
      if (!takes(event)) return;
      event.preventDefault();
      setOver(true);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      setOver(false);
      if (!takes(event)) return;
      event.preventDefault();
      const media = readMediaDragList(event.dataTransfer);
      if (media.length) void edits.onMediaDrop(media);
      else void edits.onFileDrop([...event.dataTransfer.files]);
    },
  };
}
