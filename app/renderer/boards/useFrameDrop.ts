import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { failureSentence } from '../frame/reports.ts';
import { useDropTarget } from '../frame/useDropTarget.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { addFrameFiles } from './frameRow.ts';
import type { BoardFrame } from './readBoard.ts';

/** Files that are dropped on a picture of the board go with it into the next request. */
export function useFrameDrop(frame: BoardFrame) {
  const film = useFilm();
  return useDropTarget({
    takes: ({ dataTransfer }) => dataTransfer.types.includes('Files'),
    drop: ({ files }) =>
      void addFrameFiles(film, frame, [...files]).catch((failure: unknown) =>
        noticeChannel('agent').showNotice(failureSentence(failure, 'Could not add that file'), 'error'),
      ),
  }).target;
}
