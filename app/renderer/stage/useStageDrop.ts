import { BLOCK_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import { useState, type DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../frame/mediaDrag.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** Media and pieces of the catalogue that are dropped on the picture come into the film at the playhead. */
export function useStageDrop() {
  const { edits, player } = useFilm();
  const [over, setOver] = useState(false);
  const isBlock = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(BLOCK_DRAG);
  const takes = (event: DragEvent) =>
    isBlock(event) ? isOnPicture(event) : isMediaDrag(event.dataTransfer) || event.dataTransfer.types.includes('Files');

  return {
    over,
    onDragOver(event: DragEvent) {
      if (!takes(event)) return setOver(false);
      event.preventDefault();
      setOver(edits.timelineBlockReason() === null);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      setOver(false);
      if (!takes(event)) return;
      event.preventDefault();
      const block = event.dataTransfer.getData(BLOCK_DRAG);
      if (block) return void edits.onBlockDrop(block, { playhead: player.playhead.time() });
      const media = readMediaDragList(event.dataTransfer);
      if (media.length) void edits.onMediaDrop(media);
      else void edits.onFileDrop([...event.dataTransfer.files]);
    },
  };
}

function isOnPicture({ clientX, clientY, currentTarget }: DragEvent): boolean {
  const { bottom, left, right, top } = currentTarget.querySelector('[data-film-box]')!.getBoundingClientRect();
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
}
