import { useCallback, useSyncExternalStore, type RefObject } from 'react';

const listen = (changed: () => void) => {
  document.addEventListener('fullscreenchange', changed);
  return () => document.removeEventListener('fullscreenchange', changed);
};

/** The film alone on the screen, with its controls. */
export function useFullscreen(stage: RefObject<HTMLElement | null>): [full: boolean, toggle: () => void] {
  const isFull = useCallback(
    () => document.fullscreenElement !== null && document.fullscreenElement === stage.current,
    [stage],
  );
  const full = useSyncExternalStore(listen, isFull);
  const toggle = useCallback(() => {
    const change = isFull() ? document.exitFullscreen() : stage.current?.requestFullscreen();
    change?.catch((failure: unknown) => console.warn('[stage] fullscreen', failure));
  }, [isFull, stage]);
  return [full, toggle];
}
