import { useCallback, useRef, useSyncExternalStore, type RefObject } from 'react';

const listen = (changed: () => void) => {
  document.addEventListener('fullscreenchange', changed);
  return () => document.removeEventListener('fullscreenchange', changed);
};

/** A desktop that never answers must not take the button away. */
const longestMs = 3000;

/** The film alone on the screen, with its controls. */
export function useFullscreen(stage: RefObject<HTMLElement | null>): [full: boolean, toggle: () => void] {
  const isFull = useCallback(
    () => document.fullscreenElement !== null && document.fullscreenElement === stage.current,
    [stage],
  );
  const full = useSyncExternalStore(listen, isFull);
  /** Set while the screen changes: a press meanwhile counts from where that leads, and is followed afterwards. */
  const wanted = useRef<boolean>(undefined);
  const toggle = useCallback(() => {
    const isChanging = wanted.current !== undefined;
    wanted.current = !(wanted.current ?? isFull());
    if (isChanging) return;
    async function follow() {
      let next: boolean | undefined;
      while (wanted.current !== next) {
        next = wanted.current;
        const change = next ? stage.current?.requestFullscreen() : document.exitFullscreen();
        await Promise.race([change, new Promise((late) => setTimeout(late, longestMs))]);
      }
    }
    follow()
      .catch((failure: unknown) => console.warn('[stage] fullscreen', failure))
      .finally(() => (wanted.current = undefined));
  }, [isFull, stage]);
  return [full, toggle];
}
