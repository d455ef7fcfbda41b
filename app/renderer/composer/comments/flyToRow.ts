import { create } from 'zustand';

/** The ids of the rows that are on their way into the list. */
export const useFlights = create<{ flying: string[] }>(() => ({ flying: [] }));

/** Milliseconds. */
const FLIGHT = 260;

/** What was added on the picture goes to its line beside the message, so that the person sees where it went. */
export function flyToRow(box: HTMLElement, rowId: string): void {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  const from = box.getBoundingClientRect();
  const ghost = box.cloneNode(true) as HTMLElement;
  ghost.inert = true;
  ghost.dataset.stageFlight = rowId;
  ghost.dataset.closesOnEscape = 'anywhere';
  delete ghost.dataset.commentBox;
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
  const over = new AbortController();
  function land() {
    over.abort();
    ghost.remove();
    useFlights.setState(({ flying }) => ({ flying: flying.filter((id) => id !== rowId) }));
  }
  function callOff(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    land();
  }
  useFlights.setState(({ flying }) => ({ flying: [...flying, rowId] }));
  window.addEventListener('keydown', callOff, { capture: true, signal: over.signal });
  // The line is there with the next picture of the page.
  requestAnimationFrame(() => {
    const to = document.querySelector(`[data-edit-row="${CSS.escape(rowId)}"]`)?.getBoundingClientRect();
    if (!to?.width || over.signal.aborted) return land();
    // Beside the box itself it keeps the colours of its room.
    (document.querySelector('[data-stage]') ?? document.body).append(ghost);
    const scale = Math.min(1, to.width / from.width);
    const shift = `translate(${to.left - from.left}px, ${to.top - from.top}px) scale(${scale}, ${to.height / from.height})`;
    const flight = ghost.animate([{}, { transform: shift, opacity: 0.2 }], {
      duration: FLIGHT,
      easing: 'cubic-bezier(0.32, 0.72, 0, 1)',
      fill: 'forwards',
    });
    over.signal.addEventListener('abort', () => flight.cancel());
    flight.finished.then(land, land);
  });
}
