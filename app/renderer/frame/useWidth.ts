/*
 * Measures an element with a `ResizeObserver` and re-renders the caller when the chosen side
 * changes.
 */
import type { Size } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useState, type RefObject } from 'react';

/** One side of an element's content in pixels, kept up to date. */
export function useSide(element: RefObject<HTMLElement | null>, side: keyof Size): number {
  const [length, setLength] = useState(0);
  // The element must be mounted when this runs; until the observer first reports, the length is 0.
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setLength(entry!.contentRect[side]));
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, [element, side]);
  return length;
}

export const useWidth = (element: RefObject<HTMLElement | null>): number => useSide(element, 'width');
