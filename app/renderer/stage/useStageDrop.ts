import { BLOCK_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import { useState, type DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../frame/mediaDrag.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { StageOffers } from './stageOffers.ts';

/** Media dropped on the picture come into the film at the playhead. */
export function useStageDrop(dropBlock?: StageOffers['dropBlock']) {
  const { edits, path, player } = useFilm();
  const [over, setOver] = useState(false);
  const isBlock = ({ dataTransfer }: DragEvent) =>
    dropBlock !== undefined && dataTransfer.types.includes(BLOCK_DRAG) && edits.timelineBlockReason() === null;
  const takes = (event: DragEvent) =>
    isBlock(event) || isMediaDrag(event.dataTransfer) || event.dataTransfer.types.includes('Files');

  function placeBlock({ currentTarget, clientX, clientY, dataTransfer }: DragEvent) {
    const box = currentTarget.querySelector('[data-film-box]')!.getBoundingClientRect();
    const [across, down] = [(clientX - box.left) / box.width, (clientY - box.top) / box.height];
    const { width, height } = player.store.getState().size;
    if (Math.min(across, down) < 0 || Math.max(across, down) > 1) return;
    dropBlock!(path, dataTransfer.getData(BLOCK_DRAG), { x: Math.round(across * width), y: Math.round(down * height) });
  }

  return {
    over,
    onDragOver(event: DragEvent) {
      if (!takes(event)) return;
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
      if (isBlock(event)) return placeBlock(event);
      const media = readMediaDragList(event.dataTransfer);
      if (media.length) void edits.onMediaDrop(media);
      else void edits.onFileDrop([...event.dataTransfer.files]);
    },
  };
}
