/*
 * While `open` is true, one effect moves the focus into the container, registers it among the open
 * surfaces and listens for keys on the document in the capture phase. Escape and the returned
 * `requestClose` take the same path, which asks `canClose` first, and Tab goes through
 * `keepInside`. The cleanup removes the listener and the registration before it gives the focus
 * back.
 */
import { useEffect, useEffectEvent, type RefObject } from 'react';
import { focusableIn } from './focusableIn.ts';
import { isTopmost, placeSurface } from './openSurfaces.ts';

interface DialogFocus {
  open: boolean;
  onClose: () => void;
  container: RefObject<HTMLElement | null>;
  /** Asked before each close; false keeps the dialog open. */
  canClose?: (() => boolean) | undefined;
}

/** Keeps the focus inside a dialog that is drawn by hand, and gives it back afterwards. */
export function useDialogFocus({ open, onClose, container, canClose }: DialogFocus) {
  function requestClose() {
    // Only a plain false blocks: without `canClose` the answer is undefined, and the dialog
    // closes.
    if (canClose?.() !== false) onClose();
  }
  // Reads the latest callbacks without being a dependency, so a new `onClose` does not rerun the
  // effect and move the focus.
  const closeByKey = useEffectEvent(requestClose);

  useEffect(() => {
    if (!open) return;
    const before = document.activeElement;
    const dialog = container.current;
    (dialog && focusableIn(dialog)[0] ? focusableIn(dialog)[0] : dialog)?.focus();

    const surface = { element: () => container.current };
    const leave = placeSurface(surface);
    function onKeyDown(event: KeyboardEvent) {
      if (!isTopmost(surface)) return;
      if (event.key === 'Escape') {
        // A field in it that is being searched with is emptied first.
        if (event.target instanceof Element && event.target.matches('[data-takes-escape]')) return;
        event.stopPropagation();
        closeByKey();
      }
      if (event.key === 'Tab' && container.current) keepInside(event, container.current);
    }
    document.addEventListener('keydown', onKeyDown, true);
    return () => {
      document.removeEventListener('keydown', onKeyDown, true);
      leave();
      if (before instanceof HTMLElement) before.focus();
    };
  }, [open, container]);

  return { requestClose };
}

function keepInside(event: KeyboardEvent, container: HTMLElement) {
  const stops = focusableIn(container);
  const [first, last] = [stops[0], stops.at(-1)];
  if (!first || !last) return;
  const now = document.activeElement;
  const outside = !container.contains(now);
  // Tab wraps only at the ends or from outside; between them the browser moves the focus itself.
  const leaving = outside || now === (event.shiftKey ? first : last);
  if (!leaving) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}
