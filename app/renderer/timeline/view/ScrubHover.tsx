/*
 * Shows a small card over the ruler with the time under the pointer and, once the pointer rests,
 * the film's picture at that time. It listens on the element around its hidden anchor, so it has
 * to be a direct child of the ruler. Each new time restarts the wait for a picture, while leaving
 * or pressing takes the card away.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { Floating } from '@vantora/kit/popups/Floating.tsx';
import { useEffect, useRef, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useDragPreview } from './dragPreview.ts';
import { timeAt } from './timelineGeometry.ts';

/** Milliseconds that the pointer rests before the film is asked for a picture. */
const REST = 150;

interface Hover {
  x: number;
  top: number;
  time: number;
}

/** Above the ruler: the time under the pointer, and the film's picture then. */
export function ScrubHover() {
  const { path, player } = useFilm();
  const anchor = useRef<HTMLElement>(null);
  const isDragging = useDragPreview(({ clips }) => clips.size > 0);
  const [hover, setHover] = useState<Hover | null>(null);
  /** Undefined until it is known whether there is one. */
  const [picture, setPicture] = useState<string | null>();

  useEffect(() => {
    const ruler = anchor.current!.parentElement!;
    const move = (event: PointerEvent) => {
      const time = timeAt(event);
      // A held button means that something is being dragged, and beyond the film's end there is no
      // picture to show. Both hide the card.
      const isOver = !event.buttons && time <= player.store.getState().duration;
      setHover(isOver ? { x: event.clientX, top: ruler.getBoundingClientRect().top, time } : null);
    };
    // Forgetting the picture makes the next visit begin with the shimmer. A mere move does not do
    // so, and the earlier picture stays until the next answer arrives.
    const leave = () => {
      setHover(null);
      setPicture(undefined);
    };
    ruler.addEventListener('pointermove', move);
    ruler.addEventListener('pointerleave', leave);
    ruler.addEventListener('pointerdown', leave);
    return () => {
      ruler.removeEventListener('pointermove', move);
      ruler.removeEventListener('pointerleave', leave);
      ruler.removeEventListener('pointerdown', leave);
    };
  }, [player]);

  // The effect depends on the time alone, so a new hover object with the same time does not
  // restart the wait.
  const time = hover?.time;
  useEffect(() => {
    if (time === undefined) return;
    // Belongs to this one request. The cleanup stops a timer that has not fired yet, and this flag
    // drops an answer that comes after the pointer has moved on. A failed request sets null, which
    // leaves the time without a picture.
    let isOver = false;
    const timer = setTimeout(
      () =>
        void desktop.scrubber.hoverFrame(path, time, 'small').then(
          (found) => !isOver && setPicture(found),
          () => !isOver && setPicture(null),
        ),
      REST,
    );
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [path, time]);

  // The card hangs on a point without size, at the pointer's x and the ruler's top, so it does not
  // move when the pointer goes up or down.
  return (
    <i ref={anchor} className="hidden">
      {hover && !isDragging && (
        <Floating
          anchor={{ getBoundingClientRect: () => new DOMRect(hover.x, hover.top, 0, 0) }}
          align="center"
          data-scrubber-hover-preview="true"
          className="figures pointer-events-none flex flex-col items-center gap-1 p-1 not-italic"
        >
          {picture && <img src={picture} alt="" className="h-20 rounded-clip" />}
          {picture === undefined && <Shimmer className="h-20 w-[142px] rounded-clip" />}
          {filmTime(hover.time)}
        </Floating>
      )}
    </i>
  );
}
