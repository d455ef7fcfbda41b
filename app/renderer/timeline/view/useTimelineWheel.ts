import { useEffect, type RefObject } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';
import { useScale, zoomShare, zoomTo, type ZoomAnchor } from '../../studio/tracks/timelineScale.ts';
import { scaleNow } from './timelineGeometry.ts';

/** How far a full turn of the wheel goes between the whole film and the closest look. */
const PER_PIXEL = 1 / 1_400;
/** Turns that follow each other this fast are one gesture, about one moment of the film. Milliseconds. */
const GESTURE = 250;

/** The wheel with Ctrl or Cmd, and a pinch, come closer. The moment under the pointer stays under it. */
export function useTimelineWheel(viewport: RefObject<HTMLElement | null>, headers: number) {
  const { player } = useFilm();

  useEffect(() => {
    const element = viewport.current!;
    let turned = 0;
    let request = 0;
    let held: { anchor: ZoomAnchor; at: number } | undefined;
    const turn = (event: WheelEvent) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      const x = event.clientX - element.getBoundingClientRect().left - headers;
      const goesOn = held && event.timeStamp - held.at < GESTURE && Math.abs(held.anchor.x - x) < 2;
      const anchor = goesOn ? held!.anchor : { x, time: (x + element.scrollLeft) / scaleNow() };
      held = { anchor, at: event.timeStamp };
      turned += event.deltaY;
      // A wheel turns several times between two frames.
      request ||= requestAnimationFrame(() => {
        const { duration } = player.store.getState();
        zoomTo(zoomShare(useScale.getState(), duration) - turned * PER_PIXEL, duration, held!.anchor);
        [request, turned] = [0, 0];
      });
    };
    // React's own wheel handlers cannot keep the page from zooming.
    element.addEventListener('wheel', turn, { passive: false });
    return () => {
      element.removeEventListener('wheel', turn);
      cancelAnimationFrame(request);
    };
  }, [viewport, player, headers]);
}
