/** px. The notice stack has the same largest width. */
const noticeWidth = 380;
const margin = 12;
/** A lifted notice leaves this much free below it, for the buttons at the panel's foot. */
const liftHeight = 64;
/** Beside the notices a panel's foot needs this much room; with less they are lifted above it. */
const liftThreshold = 240;

/** The panel placed last; notices sit over it. */
let anchor: Element | undefined;
const placements = new Set<() => void>();

/**
 * Lets the page's notices sit over a panel instead of the window's corner, through variables on the root element. Returns
 * what undoes it. `lift` keeps the panel's foot free where there is no room beside them.
 */
export function placeNotices(element: Element | null, lift = false): () => void {
  if (!element) return () => {};
  const place = () => {
    const box = element.getBoundingClientRect();
    if (!box.width || !box.height) return leave(element);
    anchor = element;
    const available = box.width - 24;
    const beside = box.width - margin - Math.min(noticeWidth, available);
    const below = lift && beside < liftThreshold + margin ? liftHeight : margin;
    const { style } = document.documentElement;
    style.setProperty('--notice-right', `${innerWidth - box.right + margin}px`);
    style.setProperty('--notice-bottom', `${innerHeight - box.bottom + below}px`);
    style.setProperty('--notice-width', `${available}px`);
    document.documentElement.toggleAttribute('data-notice-narrow', available < noticeWidth);
  };
  place();
  const resized = new ResizeObserver(place);
  resized.observe(element);
  addEventListener('resize', place);
  placements.add(place);
  return () => {
    resized.disconnect();
    removeEventListener('resize', place);
    placements.delete(place);
    leave(element);
  };
}

/** For what moves a panel without changing its size. */
export function replaceNotices(): void {
  for (const place of placements) place();
}

function leave(element: Element) {
  if (anchor !== element) return;
  anchor = undefined;
  for (const name of ['--notice-right', '--notice-bottom', '--notice-width'])
    document.documentElement.style.removeProperty(name);
  document.documentElement.removeAttribute('data-notice-narrow');
}
