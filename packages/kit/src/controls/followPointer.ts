import type { PointerEvent as ReactPointerEvent } from 'react';

interface Following {
  /** Pixels since the press. */
  onMove: (moved: { x: number; y: number }, event: PointerEvent) => void;
  /** `kept` is false when Escape or the system took the movement back. */
  onEnd: (kept: boolean) => void;
}

/**
 * Follows a pressed pointer until it is released, wherever it goes: it is captured, since a preview's frame would
 * swallow the movement above it. Escape takes the movement back and reaches nobody else.
 */
export function followPointer(press: ReactPointerEvent<Element>, { onMove, onEnd }: Following): void {
  const element = press.currentTarget;
  const { pointerId, clientX, clientY } = press;
  const ended = new AbortController();
  const { signal } = ended;
  element.setPointerCapture(pointerId);

  const end = (kept: boolean) => {
    ended.abort();
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId);
    onEnd(kept);
  };
  const own = (act: (event: PointerEvent) => void) => (event: Event) => {
    if ((event as PointerEvent).pointerId === pointerId) act(event as PointerEvent);
  };
  element.addEventListener(
    'pointermove',
    own((event) => onMove({ x: event.clientX - clientX, y: event.clientY - clientY }, event)),
    { signal },
  );
  element.addEventListener(
    'pointerup',
    own(() => end(true)),
    { signal },
  );
  element.addEventListener(
    'pointercancel',
    own(() => end(false)),
    { signal },
  );
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      end(false);
    },
    { signal, capture: true },
  );
}
