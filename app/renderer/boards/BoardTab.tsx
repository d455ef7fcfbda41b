/*
 * Shows the storyboard over the whole area it is given: one picture when the board store's `at`
 * points to one, otherwise the grid of all of them, with a bar of tools and the track of frames
 * below. What is on show lives in the stores, not here, so buttons, track and keys all work by
 * changing `at`, the tool or a frame's draft, and the tab renders again from that.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { PointTools } from '../comments/PointTools.tsx';
import { belongsToWriting } from '../frame/writingPlace.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { BoardGrid } from './BoardGrid.tsx';
import { showFrame, useBoard } from './boardStore.ts';
import { changeFrameDraft, draftOn, frameDraftsOf } from './frameDraft.ts';
import { FrameTrack } from './FrameTrack.tsx';
import { FrameView } from './FrameView.tsx';

/**
 * Keyed by the tool in hand and put into the visually hidden status line, only while a single
 * picture is shown.
 */
const hints = {
  select: '',
  comment: 'Click the picture to pin a comment',
  draw: 'Draw on the picture to show the agent',
};

/** The plan of the film in pictures, in the film's place: all of them, or one to speak about. */
export function BoardTab() {
  const { at, board } = useBoard();
  const tool = useStudio(({ previewTool }) => previewTool);
  const { path } = useFilm();
  useBoardKeys(path);
  if (!board) return null;
  // Null leads to the grid, and so does a place the board has no frame for.
  const frame = at === null ? undefined : board.frames[at];
  return (
    <section aria-label="Storyboard" className="absolute inset-0 flex flex-col gap-2 px-2.5 pb-2">
      <div className="min-h-0 flex-1">
        {frame ? <FrameView board={board} frame={frame} /> : <BoardGrid board={board} />}
      </div>
      <span role="status" className="sr-only">
        {frame && hints[tool]}
      </span>
      <div data-step-bar className="@container/step flex-none">
        <div className="flex items-center gap-3 @max-[30rem]/step:flex-wrap @max-[30rem]/step:gap-y-1">
          {frame && <PointTools onKeys={() => changeFrameDraft(path, frame.number)} />}
          <FrameTrack frames={board.frames} />
          {frame && (
            <Button size="tool" className="ml-auto" onClick={() => showFrame(null)}>
              All frames
            </Button>
          )}
        </div>
      </div>
    </section>
  );
}

/** The arrows go from picture to picture, Escape back to all of them; C is about the picture, not the film behind it. */
function useBoardKeys(project: Folder) {
  // The listener reads both stores at the moment of the press, so it needs renewing only when the
  // project changes.
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { key, target } = event;
      // Shift counts as taken too, so a capital C does nothing here.
      const isTaken = event.metaKey || event.ctrlKey || event.altKey || event.shiftKey || keyboardTaken();
      // Radios and sliders use the arrows themselves, so they are left alone like text fields.
      const isField =
        target instanceof HTMLElement &&
        target.matches('input, textarea, select, [contenteditable="true"], [role="radio"], [role="slider"]');
      if (event.defaultPrevented || isTaken || isField || belongsToWriting(event)) return;
      const { at } = useBoard.getState();
      const { previewTool, takeTool } = useStudio.getState();
      // From the grid, -1 + 1 opens the first picture. On the last one `showFrame` clamps the
      // place, so the arrow stays there but is still swallowed.
      if (key === 'ArrowRight') showFrame((at ?? -1) + 1);
      else if (key === 'ArrowLeft' && at !== null) showFrame(at - 1);
      else if (key === 'Escape' && at !== null && previewTool === 'select') showFrame(null);
      else if (key === 'c' && at !== null && !draftOn(frameDraftsOf(project).getState().drafts, at + 1)) {
        // A second press speaks about the picture, without the pointer.
        if (previewTool === 'comment') changeFrameDraft(project, at + 1);
        // Frame numbers begin at 1 and places at 0, hence `at + 1` for the draft. Where the frame
        // already has a draft, C falls through to the `return` and goes on to other handlers, as
        // does Escape while a tool other than select is held.
        takeTool('comment');
      } else return;
      // They would step through the film behind it.
      event.preventDefault();
      event.stopPropagation();
    };
    // Capturing on the window comes before the handlers of the elements inside it, which is what
    // lets the press be kept from them. The removal must name the same phase or the listener would
    // stay.
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, [project]);
}
