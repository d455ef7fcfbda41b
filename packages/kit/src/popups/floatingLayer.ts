import { useSyncExternalStore } from 'react';

/** What floating boxes are drawn into: the element shown full screen hides everything outside it. */
function floatingLayer(): HTMLElement {
  return (document.fullscreenElement as HTMLElement | null) ?? document.body;
}

export function useFloatingLayer(): HTMLElement {
  return useSyncExternalStore(watchFullscreen, floatingLayer);
}

function watchFullscreen(changed: () => void) {
  document.addEventListener('fullscreenchange', changed);
  return () => document.removeEventListener('fullscreenchange', changed);
}
