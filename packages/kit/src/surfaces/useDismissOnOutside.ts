import { useEffect, useRef, type RefObject } from 'react';
import { isTopmost, placeSurface, pressedAbove } from './openSurfaces.ts';

/**
 * Closes a menu or panel that is placed by hand: on Escape, or on a press outside the element that takes the returned
 * reference. A mouse raises two events for one press, so `dismiss` may run twice; the second finds it closed.
 */
export function useDismissOnOutside<Panel extends HTMLElement>(dismiss: () => void): RefObject<Panel | null> {
  const panel = useRef<Panel>(null);
  const latest = useRef(dismiss);
  useEffect(() => {
    latest.current = dismiss;
  }, [dismiss]);

  useEffect(() => {
    const surface = { element: () => panel.current };
    const leave = placeSurface(surface);
    const ended = new AbortController();
    const { signal } = ended;

    function onPress({ target }: Event) {
      if (!(target instanceof Element)) return latest.current();
      if (!panel.current?.contains(target) && !pressedAbove(surface, target)) latest.current();
    }
    function onKeyDown(event: KeyboardEvent) {
      if (event.key !== 'Escape' || !isTopmost(surface)) return;
      event.stopPropagation();
      latest.current();
    }
    document.addEventListener('pointerdown', onPress, { signal, capture: true });
    document.addEventListener('mousedown', onPress, { signal, capture: true });
    // One step below the document, where the dialogs underneath listen.
    document.documentElement.addEventListener('keydown', onKeyDown, { signal });
    return () => {
      ended.abort();
      leave();
    };
  }, []);

  return panel;
}
