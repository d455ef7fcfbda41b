import { useEffect } from 'react';

/** Escape while nothing has the focus, as after a field that Enter has left, or a card that has gone to another place. */
export function useFreeEscape(close: () => void) {
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => {
      const isFree = document.activeElement === document.body && !event.defaultPrevented;
      if (event.key === 'Escape' && isFree) close();
    };
    addEventListener('keydown', onKey);
    return () => removeEventListener('keydown', onKey);
  }, [close]);
}
