/** Pixels between what stands in the window's corner and what keeps clear of it. */
const gap = 16;

/** A `ref` that tells the page, in a variable on its root, how much room the element takes while it is there. */
const reserveRoom = (variable: string) => (element: HTMLElement | null) => {
  if (!element) return;
  const { style } = document.documentElement;
  const publish = () => {
    const { offsetHeight } = element;
    if (offsetHeight > 0) style.setProperty(variable, `${offsetHeight + gap}px`);
    else style.removeProperty(variable);
  };
  const sizes = new ResizeObserver(publish);
  sizes.observe(element);
  publish();
  return () => {
    sizes.disconnect();
    style.removeProperty(variable);
  };
};

export const reserveNotices = reserveRoom('--notice-reserve');

/** For a note that stands in the notices' corner for longer: they stack above it. */
export const reserveNote = reserveRoom('--note-reserve');
