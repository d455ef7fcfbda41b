import type { Folder, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { track } from '../../../frame/reports.ts';
import { useFilm } from '../../../studio/FilmContext.ts';
import { countWords } from '../reviewActions.ts';
import { MarkPin } from './MarkPin.tsx';
import { closeMark, type MarkPlace, useOpenMarks, visitMark } from './markStore.ts';
import { type ReviewerMark, stackMarks } from './reviewerMarks.ts';
import { SawFlip } from './SawFlip.tsx';

/** Screen pixels: nearer marks share a pin. */
const NEAR = 20;

interface MarksLayerProps {
  project: Folder;
  /** All notes that the person goes through from card to card; those with points are drawn. */
  marks: readonly ReviewerMark[];
  place: Exclude<MarkPlace, 'bar'>;
  /** Of what they lie on, in its own pixels. */
  film: Size;
  /** Screen pixels to one of those. */
  scale: number;
}

/** What reviewers have drawn on a picture, each with their letters; or the picture as one of them saw it. */
export function MarksLayer({ film, marks, place, project, scale }: MarksLayerProps) {
  const drawn = marks.filter(({ points }) => points.length > 0);
  const count = drawn.length;
  const flipped = useOpenMarks(({ saw }) => drawn.find(({ id }) => id === saw));
  const isGone = useOpenMarks(({ open }) => {
    const isHere = open !== null && (open.place === 'board') === (place === 'board');
    return isHere && !marks.some(({ id }) => id === open.id);
  });
  useEffect(() => {
    if (isGone) closeMark();
  }, [isGone]);
  // The picture is left with them: it must not greet with an open card.
  useEffect(() => closeMark, []);
  useEffect(() => {
    if (count > 0) track(`reviewer_marks_shown:${countWords(count)}`);
  }, [count]);
  return (
    <>
      {flipped && <SawFlip project={project} mark={flipped} />}
      {scale > 0 && (
        <>
          {!flipped && drawn.map((mark) => <Stroke key={mark.id} film={film} mark={mark} />)}
          {stackMarks(drawn, ({ points: [first] }) => [first![0] * scale, first![1] * scale], NEAR).map((stack) => {
            const [x, y] = stack[0]!.points[0]!;
            return (
              <MarkPin
                key={stack[0]!.id}
                stack={stack}
                marks={marks}
                place={place}
                shape="large"
                side={y < film.height / 2 ? 'bottom' : 'top'}
                className="pointer-events-auto -translate-y-full"
                style={{ left: x * scale, top: y * scale }}
              />
            );
          })}
        </>
      )}
    </>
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
