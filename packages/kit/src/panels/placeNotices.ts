/** px. The notice stack has the same largest width. */
const noticeWidth = 380;
const margin = 12;
/** A lifted notice leaves this much free below it, for what stands at the panel's foot. */
const liftHeight = 92;
/** Beside the notices a panel's foot needs this much room; with less they are lifted above it. */
const liftThreshold = 240;

/** Panels that ask for the notices, the last one last. */
const places: { element: Element; lift: boolean }[] = [];

/**
 * Lets the page's notices sit over a panel instead of the window's corner, through variables on the root element: over the
 * one that has asked last, of those that can be seen. Returns what undoes it, as a `ref` does. `lift` keeps the panel's
 * foot free where there is no room beside them.
 */
export function placeNotices(element: Element | null, lift = false): () => void {
  if (!element) return () => {};
  const place = { element, lift };
  places.push(place);
  const resized = new ResizeObserver(draw);
  resized.observe(element);
  addEventListener('resize', draw);
  draw();
  return () => {
    resized.disconnect();
    removeEventListener('resize', draw);
    places.splice(places.indexOf(place), 1);
    draw();
  };
}

function draw() {
  const seen = places.findLast(({ element }) => {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 && height > 0;
  });
  const { style } = document.documentElement;
  const values: Record<string, string> = {};
  let isNarrow = false;
  if (seen) {
    const box = seen.element.getBoundingClientRect();
    const available = box.width - 24;
    const beside = box.width - margin - Math.min(noticeWidth, available);
    const below = seen.lift && beside < liftThreshold + margin ? liftHeight : margin;
    isNarrow = available < noticeWidth;
    values['--notice-right'] = `${innerWidth - box.right + margin}px`;
    values['--notice-bottom'] = `${innerHeight - box.bottom + below}px`;
    values['--notice-width'] = `${available}px`;
  }
  for (const name of ['--notice-right', '--notice-bottom', '--notice-width']) {
    if (values[name]) style.setProperty(name, values[name]);
    else style.removeProperty(name);
  }
  document.documentElement.toggleAttribute('data-notice-narrow', isNarrow);
}
