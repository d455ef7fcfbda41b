/*
 * Tells components whether the window is narrower than 760 pixels, and renders them again when
 * that changes.
 */
import { useSyncExternalStore } from 'react';

const narrow = matchMedia('(width < 760px)');

export const usePhone = (): boolean =>
  useSyncExternalStore(
    (changed) => {
      narrow.addEventListener('change', changed);
      return () => narrow.removeEventListener('change', changed);
    },
    () => narrow.matches,
  );
