import type { Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef } from 'react';
import { track } from '../../../frame/reports.ts';
import { useWidth } from '../../../frame/useWidth.ts';
import { useFilm, useFilmState, usePlayer } from '../../../studio/FilmContext.ts';
import { useStudio } from '../../../studio/store/studioStore.ts';
import { countWords } from '../reviewActions.ts';
import { MarkPin } from './MarkPin.tsx';
import { closeMark, useOpenMarks, visitMark } from './markStore.ts';
import { type ReviewerMark, stackMarks } from './reviewerMarks.ts';
import { SawFlip } from './SawFlip.tsx';
import { useReviewerMarks } from './useReviewerMarks.ts';

/** Screen pixels: nearer marks share a pin. */
const NEAR = 20;

/** What reviewers have marked on the picture. */
export function ReviewerMarks() {
  const { path } = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const film = usePlayer((player) => player.size);
  const isQuiet = usePlayer((player) => player.playing);
  const inScene = useFilmState(({ scene }) => scene !== null);
  const points = useStudio(({ previewTool }) => previewTool !== 'select');
  const scale = useWidth(area) / film.width;
  const all = useReviewerMarks(path, film);
  const marks = all.filter((mark) => mark.points.length > 0);
  const count = marks.length;
  const flipped = useOpenMarks(({ saw }) => marks.find(({ id }) => id === saw));
  const isGone = useOpenMarks(({ open }) => open !== null && !all.some(({ id }) => id === open.id));
  useEffect(() => {
    if (isGone) closeMark();
  }, [isGone]);
  // The film is left with them: it must not greet with an open card.
  useEffect(() => closeMark, []);
  useEffect(() => {
    if (count > 0) track(`reviewer_marks_shown:${countWords(count)}`);
  }, [count]);

  return (
    <div
      ref={area}
      data-reviewer-marks
      data-reviewer-marks-quiet={isQuiet || undefined}
      inert={isQuiet || points}
      className="pointer-events-none absolute inset-0 z-2 transition-opacity duration-150 data-reviewer-marks-quiet:opacity-35"
    >
      {flipped && <SawFlip project={path} mark={flipped} />}
      {!inScene && scale > 0 && (
        <>
          {!flipped && marks.map((mark) => <Stroke key={mark.id} film={film} mark={mark} />)}
          {stackMarks(marks, ({ points: [first] }) => [first![0] * scale, first![1] * scale], NEAR).map((stack) => {
            const [x, y] = stack[0]!.points[0]!;
            return (
              <MarkPin
                key={stack[0]!.id}
                stack={stack}
                marks={all}
                place="picture"
                shape="large"
                side={y < film.height / 2 ? 'bottom' : 'top'}
                className="pointer-events-auto -translate-y-full"
                style={{ left: x * scale, top: y * scale }}
              />
            );
          })}
        </>
      )}
    </div>
  );
}

/** The line that a reviewer drew. Its own width is easily missed: a wider one that nobody sees takes the press. */
function Stroke({ film, mark }: { film: Size; mark: ReviewerMark }) {
  const shown = useFilm();
  const isLit = useOpenMarks(({ lit, open }) => (open?.id ?? lit) === mark.id);
  if (mark.points.length < 2) return null;
  const line = mark.points.join(' ');
  const width = 3 + (mark.changed ? 1 : 0) + (isLit ? 1 : 0);
  return (
    <svg
      aria-hidden
      data-reviewer-stroke={mark.id}
      data-reviewer-lit={isLit || undefined}
      data-reviewer-changed={mark.changed || undefined}
      viewBox={`0 0 ${film.width} ${film.height}`}
      className="absolute inset-0 size-full overflow-visible fill-none [stroke-linecap:round] [stroke-linejoin:round] [&_polyline]:[vector-effect:non-scaling-stroke]"
    >
      <polyline points={line} strokeWidth={width + 2} className="stroke-black opacity-45" />
      <polyline
        points={line}
        strokeWidth={width}
        strokeDasharray={mark.changed ? '8 6' : undefined}
        className="stroke-accent"
      />
      <polyline
        points={line}
        strokeWidth={15}
        stroke="transparent"
        className="cursor-pointer"
        style={{ pointerEvents: 'stroke' }}
        onPointerEnter={() => useOpenMarks.setState({ lit: mark.id })}
        onPointerLeave={() => useOpenMarks.setState({ lit: null })}
        onClick={() => visitMark(shown, mark, 'mark')}
      />
    </svg>
  );
}
