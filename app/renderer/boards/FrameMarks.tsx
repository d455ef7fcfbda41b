/*
 * Lays the reviewers' marks for one frame over its picture, letting the pointer through wherever
 * the layer itself does not take it.
 */
import { useRef } from 'react';
import { MarksLayer } from '../chat/reviews/marks/MarksLayer.tsx';
import { useReviewerMarks } from '../chat/reviews/marks/useReviewerMarks.ts';
import { useWidth } from '../frame/useWidth.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { Board, BoardFrame } from './readBoard.ts';

/** What reviewers have drawn on one picture of the storyboard. */
export function FrameMarks({ board, frame: { number } }: { board: Board; frame: BoardFrame }) {
  const { path } = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const marks = useReviewerMarks(path, board, number);
  // Marks are placed in pixels of the board. A board 1920 wide that is shown 960 wide gives a
  // scale of 0.5.
  const scale = useWidth(area) / board.width;
  return (
    <div
      ref={area}
      data-board-reviewer-marks={number}
      className="pointer-events-none absolute inset-0"
      onPointerDown={(event) => event.stopPropagation()}
    >
      <MarksLayer project={path} marks={marks} place="board" film={board} scale={scale} />
    </div>
  );
}
