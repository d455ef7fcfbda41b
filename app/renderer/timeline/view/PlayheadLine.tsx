import { useEffect, useRef } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

/** Follows the film with every frame, past React. While the film plays the view turns its pages with it. */
export function PlayheadLine({ scale, headers }: { scale: number; headers: number }) {
  const { player } = useFilm();
  const line = useRef<HTMLElement>(null);

  useEffect(() => {
    const { style } = line.current!;
    const viewport = line.current!.closest('[data-timeline-scroll-viewport]')!;
    let x = 0;
    // It lies above the ruler, so the names of the rows cannot cover it.
    const show = () => (style.visibility = x < viewport.scrollLeft ? 'hidden' : '');
    viewport.addEventListener('scroll', show, { passive: true });
    const stop = player.playhead.follow((time) => {
      x = time * scale;
      style.transform = `translateX(${x}px)`;
      show();
      if (!player.store.getState().playing) return;
      const room = viewport.clientWidth - headers;
      if (x < viewport.scrollLeft || x > viewport.scrollLeft + room) viewport.scrollLeft = x - room * 0.05;
    });
    return () => {
      stop();
      viewport.removeEventListener('scroll', show);
    };
  }, [player, scale, headers]);

  return (
    <i
      ref={line}
      data-timeline-playhead
      className="pointer-events-none absolute top-2.5 bottom-0 z-7 -ml-[0.5px] w-px bg-(--timeline-accent) shadow-[0_0_6px_var(--timeline-playhead-glow)]"
      style={{ left: headers }}
    >
      <b className="absolute -top-0.5 -left-[4.5px] size-2.5 rotate-45 rounded-[2px] border-[1.5px] border-(--timeline-accent) bg-ground" />
    </i>
  );
}
