/** Tells when the person reaches for the scroller themselves. Answers the stop. */
export function watchScrollTakeover(element: Element, taken: () => void): () => void {
  const over = new AbortController();
  const options = { passive: true, signal: over.signal };
  for (const type of ['pointerdown', 'pointerup', 'wheel']) element.addEventListener(type, taken, options);
  // Mere hovering does not count as taking over; a move does so only with a button held, as in a
  // drag.
  element.addEventListener('pointermove', (event) => (event as PointerEvent).buttons !== 0 && taken(), options);
  return () => over.abort();
}

interface Ease {
  instant?: boolean;
  /** Asked before every frame. */
  stop?: () => boolean;
  milliseconds?: number;
}

/** Done when the scroll has ended. */
export async function easeScrollBy(element: Element, { x = 0, y = 0 }, ease: Ease = {}): Promise<void> {
  // Longer ways take longer, up to a limit: 400 px take 180 + 100 = 280 ms, and from 1080 px on it
  // is 450.
  const { instant, stop, milliseconds = Math.min(450, 180 + Math.hypot(x, y) / 4) } = ease;
  const { scrollLeft, scrollTop } = element;
  const begun = performance.now();
  // An instant or empty scroll starts at 1, so it writes the end position once and returns. `stop`
  // is asked before each write, so a stopped scroll stays where it is.
  for (let part = instant || (x === 0 && y === 0) ? 1 : 0; !stop?.();) {
    const eased = 1 - (1 - part) ** 3;
    element.scrollLeft = scrollLeft + x * eased;
    element.scrollTop = scrollTop + y * eased;
    if (part === 1) return;
    await new Promise(requestAnimationFrame);
    part = Math.min(1, (performance.now() - begun) / milliseconds);
  }
}
