/*
 * Provides the drag handlers that let a video tab take project videos into its grid. `takes`
 * decides for both dragging over and dropping, and `over` lets the tab show that it would accept.
 */
import { useState, type DragEvent } from 'react';
import { isMediaDrag, readMediaDragList } from '../../frame/mediaDrag.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { changeTabs } from '../../studio/tabs/stageTabs.ts';
import { addClipsToTabs } from '../../studio/tabs/videoTabs.ts';

/** Videos of the project that are dropped here join a tab's grid, and not the film. Without a tab it takes nothing. */
export function useClipDrop(tabId: string | undefined) {
  const { path: project } = useFilm();
  const [over, setOver] = useState(false);
  function takes(event: DragEvent): boolean {
    if (tabId === undefined || !isMediaDrag(event.dataTransfer)) return false;
    // The browser allows a drop only where dragover is prevented. Stopping the event keeps outer
    // drop targets from taking the same clips.
    event.preventDefault();
    event.stopPropagation();
    return true;
  }
  return {
    over,
    onDragOver: (event: DragEvent) => setOver(takes(event)),
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      // A drop fires no dragleave, so the highlight has to be cleared here.
      setOver(false);
      if (!takes(event)) return;
      const clips = readMediaDragList(event.dataTransfer).flatMap((medium) =>
        medium.source === 'project' && medium.kind === 'video' ? [{ path: medium.path, label: medium.name }] : [],
      );
      // `tabId` is certain here, because `takes` has refused undefined.
      changeTabs(project, ({ videos }) => ({ videos: addClipsToTabs(videos, tabId!, clips), picked: null }));
    },
  };
}
