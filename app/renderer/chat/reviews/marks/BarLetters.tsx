import { useFilm, useFilmState, usePlayer } from '../../../studio/FilmContext.ts';
import { MarkPin } from './MarkPin.tsx';
import { stackMarks } from './reviewerMarks.ts';
import { useReviewerMarks } from './useReviewerMarks.ts';

/** Screen pixels: the width of two letters and a little air, and with a count beside them. */
const [PIN, COUNTED] = [22, 42];

/** The notes of reviewers along the film's length; the person's own have numbers. */
export function BarLetters({ width }: { width: number }) {
  const { path } = useFilm();
  const film = usePlayer((player) => player.size);
  const duration = usePlayer((player) => player.duration);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const marks = useReviewerMarks(path, film);
  if (!(duration > 0) || width === 0 || inScene) return null;
  const timed = marks.filter(({ at }) => at !== undefined);
  const placeOf = ({ at }: { at?: number }) => Math.min(1, at! / duration) * width;
  return (
    <div data-reviewer-bar className="pointer-events-none absolute inset-0 z-3">
      {stackMarks(timed, (mark) => [placeOf(mark), 0], PIN).map((stack) => {
        const half = (stack.length > 1 ? COUNTED : PIN) / 2;
        return (
          <MarkPin
            key={stack[0]!.id}
            stack={stack}
            marks={marks}
            place="bar"
            side="top"
            shape="large"
            className="pointer-events-auto -top-0.5 -translate-x-1/2 rounded-full!"
            style={{ left: `clamp(${half}px, ${placeOf(stack[0]!)}px, 100% - ${half}px)` }}
          />
        );
      })}
    </div>
  );
}
