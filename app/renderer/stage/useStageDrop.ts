/*
 * Gives an element the handlers and the highlight flag for dropping things on the film. While
 * something is dragged over it, the kinds of data alone decide whether it is taken; the data
 * itself is read on the drop, which then goes to one of three edits: block, media or plain files.
 * A block needs a point on the picture, the others are taken anywhere on the element.
 */
import { BLOCK_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { Point, Size } from '@vantora/studio-contracts/units.ts';
import { useState, type DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../frame/mediaDrag.ts';
import { useFilm } from '../studio/FilmContext.ts';

/** Media and pieces of the catalogue that are dropped on the picture come into the film at the playhead. */
export function useStageDrop() {
  const { edits, player } = useFilm();
  const [over, setOver] = useState(false);
  const pointOf = (event: DragEvent) => pointOnPicture(event, player.store.getState().size);
  // Browsers withhold a drag's data until the drop, but its types can be read all along.
  const isBlock = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(BLOCK_DRAG);
  const takes = (event: DragEvent) =>
    isBlock(event)
      ? pointOf(event) !== null
      : isMediaDrag(event.dataTransfer) || event.dataTransfer.types.includes('Files');

  return {
    over,
    onDragOver(event: DragEvent) {
      if (!takes(event)) return setOver(false);
      // Without this the browser would refuse the drop. It is called even when the timeline is
      // blocked; just the highlight stays off then.
      event.preventDefault();
      setOver(edits.timelineBlockReason() === null);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // Moving onto a child also fires a leave, which must not end the highlight.
      if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      setOver(false);
      if (!takes(event)) return;
      event.preventDefault();
      const [block, point] = [event.dataTransfer.getData(BLOCK_DRAG), pointOf(event)];
      if (block && point) return void edits.onBlockDrop(block, { playhead: player.playhead.time(), point });
      const media = readMediaDragList(event.dataTransfer);
      if (media.length) void edits.onMediaDrop(media);
      else void edits.onFileDrop([...event.dataTransfer.files]);
    },
  };
}

/** In pixels of the film; null beside its picture, and where there is none. */
function pointOnPicture({ clientX, clientY, currentTarget }: DragEvent, film: Size): Point | null {
  const box = currentTarget.querySelector('[data-film-box]')?.getBoundingClientRect();
  if (!box) return null;
  // Shares of the box as it is drawn, so zoom needs no extra care: with left 100 and width 960, a
  // pointer at 580 gives 0.5, which is 960 in a film 1920 wide.
  const [x, y] = [(clientX - box.left) / box.width, (clientY - box.top) / box.height];
  return x >= 0 && x <= 1 && y >= 0 && y <= 1 ? { x: x * film.width, y: y * film.height } : null;
}
