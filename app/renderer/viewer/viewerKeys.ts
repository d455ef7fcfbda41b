import { useEffect, useEffectEvent } from 'react';

/** Whether a press is for what is shown, and not for the control on which it happens. */
export function isViewersKey(event: KeyboardEvent): boolean {
  if (event.metaKey || event.ctrlKey || event.altKey) return false;
  const at = event.target instanceof Element ? event.target : document.body;
  const isIn = (what: string) => at.closest(what) !== null;
  if (isIn('[role=menu], [data-kit-popup]')) return false;
  if (isIn('[role=slider], input[type=range]')) return !/^(?:Arrow|Home$|End$)/.test(event.key);
  if (isIn('input, textarea, select, [contenteditable]:not([contenteditable=false])')) return false;
  return !((event.key === ' ' || event.key === 'Enter') && isIn('button, a'));
}

/** Keys of what the viewer shows, by their name ("ArrowLeft") or letter ("z"). They are heard before all others. */
export function useViewerKeys(keys: Readonly<Record<string, () => void>>): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    const act = keys[event.key.length === 1 ? event.key.toLowerCase() : event.key];
    if (!act || !isViewersKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
    act();
  });
  useEffect(() => {
    const over = new AbortController();
    addEventListener('keydown', (event) => press(event), { capture: true, signal: over.signal });
    return () => over.abort();
  }, []);
}
