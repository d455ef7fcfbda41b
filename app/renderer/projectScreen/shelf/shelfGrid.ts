export const shelfGrid = 'mt-1 grid grid-cols-[repeat(auto-fill,minmax(96px,1fr))] content-start gap-x-2 gap-y-2.5';

/** Pixels from one row of tiles to the next, in a shelf of its usual width. */
export const shelfRow = 90;
