import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { openComment } from '../composer/comments/commentThreads.ts';
import { useCommentMarks } from './useCommentMarks.ts';

/** The numbers of the comments above the timeline, on its own scale. */
export function RulerPins() {
  const film = useFilm();
  const marks = useCommentMarks();
  const inScene = useFilmState(({ scene }) => scene !== null);
  if (inScene) return null;
  return marks.map((mark) => (
    <button
      key={mark.key}
      type="button"
      // The bar under the film has the same ones, in the road of the keys.
      tabIndex={-1}
      aria-hidden
      data-ruler-pin={mark.number}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={() => openComment(film, mark)}
      className={`figures absolute top-0 z-1 grid size-3.5 -translate-x-1/2 place-items-center rounded-full text-[9px] leading-none font-title ${mark.live ? 'bg-accent text-on-accent' : 'bg-solid text-on-solid'}`}
      style={{ left: `calc(var(--pps) * ${mark.at} * 1px)` }}
    >
      {mark.number}
    </button>
  ));
}
