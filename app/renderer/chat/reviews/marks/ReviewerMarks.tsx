/*
 * Lays the reviewers' marks over the film's picture, scaled to its width on screen. While the film
 * plays they fade, and then, or with a preview tool other than select, the whole layer is inert.
 */
import { useEffect, useRef } from 'react';
import { useWidth } from '../../../frame/useWidth.ts';
import { useFilm, useFilmState, usePlayer } from '../../../studio/FilmContext.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { MarksLayer } from './MarksLayer.tsx';
import { closeMark, useOpenMarks } from './markStore.ts';
import { useReviewerMarks } from './useReviewerMarks.ts';

/** What reviewers have marked on the picture. `covered`: something else is shown in its place, and no card of it. */
export function ReviewerMarks({ covered }: { covered: boolean }) {
  const { path } = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const film = usePlayer((player) => player.size);
  const isQuiet = usePlayer((player) => player.playing);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const points = useStudio(({ previewTool }) => previewTool !== 'select');
  // Screen pixels to one of the film's: an area 640 wide over a film of 1280 gives 0.5, so a point
  // at x = 640 has its pin at 320. In a scene 0 is passed on instead, which leaves out lines and
  // pins but keeps the layer mounted.
  const scale = useWidth(area) / film.width;
  const marks = useReviewerMarks(path, film);
  useEffect(() => {
    // Cards on the bar are closed too; one on the storyboard stays.
    if (covered && useOpenMarks.getState().open?.place !== 'board') closeMark();
  }, [covered]);

  return (
    <div
      ref={area}
      data-reviewer-marks
      data-reviewer-marks-quiet={isQuiet || undefined}
      inert={isQuiet || points}
      className="pointer-events-none absolute inset-0 z-2 transition-opacity duration-150 data-reviewer-marks-quiet:opacity-35"
    >
      <MarksLayer project={path} marks={marks} place="picture" film={film} scale={inScene ? 0 : scale} />
    </div>
  );
}
