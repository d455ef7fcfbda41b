import { useEffect, useRef, type RefObject } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useScale, zoomShare, zoomTo } from '../../studio/tracks/timelineScale.ts';

/** How far a full turn of the wheel goes between the whole film and the closest look. */
const PER_PIXEL = 1 / 1_400;

/** The wheel with Ctrl or Cmd, and a pinch, come closer. The moment under the pointer stays under it. */
export function useTimelineWheel(viewport: RefObject<HTMLElement | null>, scale: number, headers: number) {
  const { player } = useFilm();
  const hold = useRef<{ time: number; x: number } | null>(null);

  useEffect(() => {
    if (hold.current) viewport.current!.scrollTo({ left: hold.current.time * scale - hold.current.x });
    hold.current = null;
  }, [viewport, scale]);

  useEffect(() => {
    const element = viewport.current!;
    let turned = 0;
    let request = 0;
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      const x = event.clientX - element.getBoundingClientRect().left - headers;
      hold.current ??= { x, time: (x + element.scrollLeft) / scale };
      turned += event.deltaY;
      // A wheel turns several times between two frames; each new scale lays out all clips.
      request ||= requestAnimationFrame(() => {
        const { duration } = player.store.getState();
        zoomTo(zoomShare(useScale.getState(), duration) - turned * PER_PIXEL, duration);
        [request, turned] = [0, 0];
      });
    };
    // React's own wheel handlers cannot keep the page from zooming.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      element.removeEventListener('wheel', turn);
      cancelAnimationFrame(request);
    };
  }, [viewport, player, scale, headers]);
}
