/*
 * Turns a press, a drag and a release into moving an element to the right and, past a set
 * distance, calling back. The ref holds the x of the press, and null there means that no drag is
 * on, so stray moves and releases do nothing.
 */
import { useRef, type PointerEvent } from 'react';

const enoughPixels = 80;

/** The card follows the pointer to the right, and goes when it was taken far enough. */
export function useSwipeAway(onAway: () => void) {
  const start = useRef<number | null>(null);

  function end({ currentTarget }: PointerEvent<HTMLElement>) {
    start.current = null;
    delete currentTarget.dataset.swiping;
    currentTarget.style.removeProperty('transform');
  }

  // Never below 0: pressed at 300, a pointer at 250 gives 0, and one at 390 gives 90.
  const travelled = (event: PointerEvent) => Math.max(0, event.clientX - (start.current ?? event.clientX));
  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      if (event.button !== 0 || (event.target as Element).closest('button')) return;
      start.current = event.clientX;
      event.currentTarget.setPointerCapture(event.pointerId);
      event.currentTarget.dataset.swiping = '';
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (start.current !== null) event.currentTarget.style.transform = `translateX(${travelled(event)}px)`;
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      if (start.current === null) return;
      if (travelled(event) >= enoughPixels) onAway();
      else end(event);
    },
    onPointerCancel: end,
  };
}
