/** Send and stop share one place, so they share one shape. */
export const roundButton = 'grid size-control flex-none place-items-center rounded-full transition-colors';
