/** Distances in px: from a popup to what opened it, and to the window's edge. The tokens hold the same. */
export const popupGap = 6;
export const popupEdge = 8;

/**
 * Every popup grows and fades from the point that faces its trigger, and leaves faster than it came. How long the way in
 * takes is the caller's: add a `duration-…` class.
 */
export const popupMotion = [
  'origin-(--transform-origin) transition-[opacity,scale] ease-land',
  'data-starting-style:scale-(--popup-scale) data-starting-style:opacity-(--popup-opacity)',
  'data-ending-style:opacity-0 data-ending-style:duration-(--time-leave) data-ending-style:ease-in',
  'data-instant:transition-none',
].join(' ');

/** The surface of everything that opens above the page. */
export const popupSurface = 'rounded-panel bg-raised text-ink shadow-pop outline-none';
