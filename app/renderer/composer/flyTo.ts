import { reducedMotion } from '../frame/motionPreference.ts';

/** Milliseconds. */
const FLIGHT = 260;

interface Flight {
  /** Lies above the page there, in the colours of the place that it leaves. */
  over?: () => Element;
  onLand?: () => void;
}

/**
 * A copy of something goes to its new place, so that the person sees where it went; Escape ends the way. `find` is asked
 * with the next picture of the page, when the place is there. Answers the copy; nothing where little motion is wanted.
 */
export function flyTo(what: HTMLElement, find: () => Element | null, { onLand, over }: Flight = {}) {
  if (reducedMotion()) return undefined;
  const from = what.getBoundingClientRect();
  const ghost = what.cloneNode(true) as HTMLElement;
  ghost.inert = true;
  Object.assign(ghost.style, {
    position: 'fixed',
    left: `${from.left}px`,
    top: `${from.top}px`,
    width: `${from.width}px`,
    height: `${from.height}px`,
    transformOrigin: '0 0',
    pointerEvents: 'none',
    zIndex: 'var(--layer-floating)',
  });
  const end = new AbortController();
  function land() {
    end.abort();
    ghost.remove();
    onLand?.();
  }
  function callOff(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    land();
  }
  window.addEventListener('keydown', callOff, { capture: true, signal: end.signal });
  requestAnimationFrame(() => {
    const to = find()?.getBoundingClientRect();
    if (!to?.width || end.signal.aborted) return land();
    (over?.() ?? document.body).append(ghost);
    const scale = Math.min(1, to.width / from.width);
    const shift = `translate(${to.left - from.left}px, ${to.top - from.top}px) scale(${scale}, ${to.height / from.height})`;
    const flight = ghost.animate([{}, { transform: shift, opacity: 0.2 }], {
      duration: FLIGHT,
      easing: 'cubic-bezier(0.32, 0.72, 0, 1)',
      fill: 'forwards',
    });
    end.signal.addEventListener('abort', () => flight.cancel());
    flight.finished.then(land, land);
  });
  return ghost;
}
