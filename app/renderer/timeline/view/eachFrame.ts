import { forgetPlaces, timelineViewport } from './timelineGeometry.ts';

/** Pixels from the edges of the view in which a drag scrolls it, and how far each frame. */
const SCROLL_EDGE = 28;
const SCROLL_STEP = 14;
/** Of the ruler, which lies over the rows. */
const RULER = 24;

/** Calls `follow` with the newest pointer place, once a frame, also while the view scrolls below a resting hand. */
export function eachFrame(follow: (pointer: PointerEvent) => void) {
  const viewport = timelineViewport()!;
  const box = viewport.getBoundingClientRect();
  const seen = {
    left: Number(viewport.dataset.timelineAutoScrollLeftInset) + box.left,
    right: box.right,
    top: box.top + RULER,
    bottom: box.bottom,
  };
  let first: PointerEvent | undefined;
  let pointer: PointerEvent | undefined;
  let request = 0;
  const run = () => {
    request = 0;
    if (!pointer || !first) return;
    const { clientX, clientY } = pointer;
    const before = [viewport.scrollLeft, viewport.scrollTop];
    viewport.scrollLeft += stepAt(clientX, seen.left, seen.right);
    // Rows are low. A hand that has grabbed the outermost one does not mean those behind it, and they pass slowly.
    if (Math.abs(clientY - first.clientY) > SCROLL_EDGE)
      viewport.scrollTop += stepAt(clientY, seen.top, seen.bottom) / 3;
    forgetPlaces();
    follow(pointer);
    if (viewport.scrollLeft !== before[0] || viewport.scrollTop !== before[1]) request = requestAnimationFrame(run);
  };
  return {
    to(event: PointerEvent) {
      first ??= event;
      pointer = event;
      request ||= requestAnimationFrame(run);
    },
    stop() {
      if (request) cancelAnimationFrame(request);
      // The last place counts, also where no frame has shown it.
      if (pointer) follow(pointer);
    },
  };
}

const stepAt = (place: number, from: number, to: number) =>
  place < from + SCROLL_EDGE ? -SCROLL_STEP : place > to - SCROLL_EDGE ? SCROLL_STEP : 0;
