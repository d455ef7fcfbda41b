/*
 * Both hooks read the live window size on resize; useIsNarrow renders its component again only
 * when the width crosses 1240 pixels.
 */
import { useSyncExternalStore } from 'react';

const listen = (changed: () => void) => {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
};

export const useWindowHeight = (): number => useSyncExternalStore(listen, () => innerHeight);
export const useIsNarrow = (): boolean => useSyncExternalStore(listen, () => innerWidth < 1240);
