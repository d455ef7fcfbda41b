/** px. The notice stack has the same largest width. */
const noticeWidth = 380;
const margin = 12;
/** A lifted notice leaves this much free below it, for what stands at the panel's foot. */
const liftHeight = 92;
/** Beside the notices a panel's foot needs this much room; with less they are lifted above it. */
const liftThreshold = 240;

/** Panels that ask for the notices, the last one last. */
const places: { element: Element; lift: boolean }[] = [];

let notices: HTMLElement | undefined;

/**
 * The `ref` of the notices. Their place stands in variables on them alone: with one on the root element the whole page
 * would be styled anew.
 */
export function standInPlace(element: HTMLElement | null): () => void {
  notices = element ?? undefined;
  draw();
  return () => {
    if (notices === element) notices = undefined;
  };
}

/**
 * Lets the page's notices sit over a panel instead of the window's corner: over the one that has asked last, of those that
 * can be seen. Returns what undoes it, as a `ref` does. `lift` keeps the panel's foot free where there is no room beside
 * them.
 */
export function placeNotices(element: Element | null, lift = false): () => void {
  if (!element) return () => {};
  const place = { element, lift };
  places.push(place);
  // It tells the first size too, before the next picture. Asked for here, the page would be laid out half made.
  const resized = new ResizeObserver(draw);
  resized.observe(element);
  addEventListener('resize', draw);
  return () => {
    resized.disconnect();
    removeEventListener('resize', draw);
    places.splice(places.indexOf(place), 1);
    draw();
  };
}

function draw() {
  if (!notices) return;
  const seen = places.findLast(({ element }) => {
    const { width, height } = element.getBoundingClientRect();
    return width > 0 && height > 0;
  });
  const { style } = notices;
  const values: Record<string, string> = {};
  if (seen) {
    const box = seen.element.getBoundingClientRect();
    const available = box.width - 24;
    const beside = box.width - margin - Math.min(noticeWidth, available);
    const below = seen.lift && beside < liftThreshold + margin ? liftHeight : margin;
    values['--notice-right'] = `${innerWidth - box.right + margin}px`;
    values['--notice-bottom'] = `${innerHeight - box.bottom + below}px`;
    values['--notice-width'] = `${available}px`;
  }
  for (const name of ['--notice-right', '--notice-bottom', '--notice-width']) {
    if (values[name]) style.setProperty(name, values[name]);
    else style.removeProperty(name);
  }
}
