import { useEffect, type RefObject } from 'react';
import { keyOf } from '../../studio/clipKey.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { scrollToShow } from '../../studio/tracks/timelineScroll.ts';
import { scaleNow, trackLayout } from './timelineGeometry.ts';

const RULER = 24;

/** Brings the clip that somebody has asked for into sight, and gives it the focus. */
export function useTimelineFocus(viewport: RefObject<HTMLElement | null>, headers: number): void {
  const wish = useStudio((studio) => studio.timelineFocus);
  useEffect(() => {
    const clip = wish && useStudio.getState().elements.find((one) => keyOf(one) === wish.id);
    if (!clip) return;
    const { geometry } = trackLayout();
    const element = viewport.current!;
    const [from, top] = [clip.start * scaleNow(), geometry.getRowTop(clip.track)];
    const room = element.clientWidth - headers;
    const bottom = top + geometry.getRowHeight(clip.track);
    element.scrollTo({
      left: scrollToShow(element.scrollLeft, room, from, from + clip.duration * scaleNow()),
      top: scrollToShow(element.scrollTop, element.clientHeight - RULER, top, bottom),
    });
    // Scrolled there, it is mounted with the next frame.
    const request = requestAnimationFrame(() => revealFocus(element, wish.id));
    return () => cancelAnimationFrame(request);
  }, [wish, viewport, headers]);
}

/** Whether the focus stands there afterwards. It is shown also to who pressed a mouse button last. */
function revealFocus(within: HTMLElement, id: string): boolean {
  const target = within.querySelector<HTMLElement>(`[data-timeline-focus-id="${CSS.escape(id)}"]`);
  if (!target) return false;
  if (document.activeElement === target) return true;
  target.dataset.revealHighlight = 'true';
  const hide = () => delete target.dataset.revealHighlight;
  target.focus({ preventScroll: true });
  if (document.activeElement === target) target.addEventListener('blur', hide, { once: true });
  else hide();
  return document.activeElement === target;
}
