import { useCallback, useSyncExternalStore, type RefObject } from 'react';

const listen = (changed: () => void) => {
  document.addEventListener('fullscreenchange', changed);
  return () => document.removeEventListener('fullscreenchange', changed);
};

/** The film alone on the screen, with its controls. */
export function useFullscreen(stage: RefObject<HTMLElement | null>): [full: boolean, toggle: () => void] {
  const full = useSyncExternalStore(
    listen,
    () => document.fullscreenElement !== null && document.fullscreenElement === stage.current,
  );
  const toggle = useCallback(() => {
    const change = document.fullscreenElement ? document.exitFullscreen() : stage.current?.requestFullscreen();
    change?.catch((failure: unknown) => console.warn('[stage] fullscreen', failure));
  }, [stage]);
  return [full, toggle];
}
