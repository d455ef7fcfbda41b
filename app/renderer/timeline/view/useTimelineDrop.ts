/*
 * Gives the timeline its drag handlers. While a drag hovers, its place is worked out and shown
 * through the shared drag preview; on a drop the place is worked out afresh and handed, with what
 * was dropped, to one of the film's edits.
 */
import { BLOCK_DRAG, PROJECT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { DragEvent } from 'react';
import { track } from '../../frame/reports.ts';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { rowBetween } from '../../studio/tracks/clipMoves.ts';
import { pinScale } from '../../studio/tracks/timelineScale.ts';
import { snappedTimeAt } from './clipGestures.ts';
import { endDrag, showDrag } from './dragPreview.ts';
import { dropRowAt, trackLayout } from './timelineGeometry.ts';

/** Media from the shelf, and files from the computer, become clips where they are dropped. */
export function useTimelineDrop() {
  const film = useFilm();
  // Goes by the types alone, as browsers keep the data itself unreadable until the drop.
  const takes = ({ dataTransfer }: DragEvent) =>
    isMediaDrag(dataTransfer) || ['Files', BLOCK_DRAG, PROJECT_DRAG].some((type) => dataTransfer.types.includes(type));

  const placeOf = (event: DragEvent) => {
    const row = dropRowAt(event);
    const insertRow = rowBetween(row, trackLayout().rows);
    // Half way down row 3 is 3.5, so track 3. insertRow is present only where a new row would
    // open.
    return { start: snappedTimeAt(event, film), track: Math.floor(row), ...(insertRow !== null && { insertRow }) };
  };

  const end = ({ currentTarget }: DragEvent) => {
    currentTarget.removeAttribute('data-drop-over');
    endDrag();
  };

  return {
    onDragOver(event: DragEvent) {
      if (!takes(event)) return;
      // Without this the browser would not allow a drop here.
      event.preventDefault();
      event.currentTarget.setAttribute('data-drop-over', '');
      const { start, track, insertRow = null } = placeOf(event);
      // Either a row or a gap is shown, never both.
      showDrag({ snapTime: start, row: insertRow === null ? track : null, insertRow });
    },
    onDragLeave(event: DragEvent) {
      // Moving onto a child also fires a leave; only one that goes outside ends the preview.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) end(event);
    },
    onDrop(event: DragEvent) {
      // Comes first, so that the mark and preview also go when the drop is not taken.
      end(event);
      if (!takes(event)) return;
      event.preventDefault();
      const place = placeOf(event);
      // The first clip of a film is seen whole.
      if (useStudio.getState().elements.length > 0) pinScale(film.player.store.getState().duration);
      const media = readMediaDragList(event.dataTransfer);
      for (const { kind } of media) track(`desktop_media_item_used:drag_timeline:${kind}`);
      const project = event.dataTransfer.getData(PROJECT_DRAG);
      const block = event.dataTransfer.getData(BLOCK_DRAG);
      // The first kind that fits takes the whole drop; plain files come last.
      const page = media.find(({ name }) => /\.html?$/i.test(name));
      if (project) void film.edits.onProjectSceneDrop(project, place);
      else if (block) void film.edits.onBlockDrop(block, place);
      else if (page?.source === 'project') void film.edits.onCompositionDrop(page.path, place);
      else if (media.length) void film.edits.onMediaDrop(media, place);
      else void film.edits.onFileDrop([...event.dataTransfer.files], place);
    },
  };
}
