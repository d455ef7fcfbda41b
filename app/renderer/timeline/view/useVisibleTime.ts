import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useState, type RefObject } from 'react';

/** Pixels by which the view may scroll before clips are mounted anew. */
const STRIDE = 400;

export interface VisibleTime {
  from: Seconds;
  to: Seconds;
}

/** The stretch of the film to draw, with room to both sides. It changes once for many pixels of scrolling. */
export function useVisibleTime(viewport: RefObject<HTMLElement | null>, scale: number, width: number): VisibleTime {
  const [left, setLeft] = useState(0);
  useLayoutEffect(() => {
    const element = viewport.current!;
    const read = () => setLeft(Math.floor(element.scrollLeft / STRIDE) * STRIDE);
    read();
    element.addEventListener('scroll', read, { passive: true });
    return () => element.removeEventListener('scroll', read);
  }, [viewport, scale]);
  return { from: Math.max(0, (left - STRIDE) / scale), to: (left + width + 2 * STRIDE) / scale };
}
