/*
 * Renders a component again when a resize changes the window height or width that it reads.
 */
import { useSyncExternalStore } from 'react';

/**
 * Stands outside the hooks, since a new function at each render would make React subscribe anew.
 */
const listen = (changed: () => void) => {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
};

export const useWindowHeight = (): number => useSyncExternalStore(listen, () => innerHeight);
export const useWindowWidth = (): number => useSyncExternalStore(listen, () => innerWidth);
