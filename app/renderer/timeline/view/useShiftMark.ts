import { useEffect, type RefObject } from 'react';

/** Marks the timeline while Shift is held: styles read it, and nothing is drawn anew. */
export function useShiftMark(viewport: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = viewport.current!;
    const ended = new AbortController();
    const mark = (held: boolean) => element.toggleAttribute('data-shift-held', held);
    const onKey = (event: KeyboardEvent) => event.key === 'Shift' && mark(event.type === 'keydown');
    addEventListener('keydown', onKey, { signal: ended.signal });
    addEventListener('keyup', onKey, { signal: ended.signal });
    addEventListener('blur', () => mark(false), { signal: ended.signal });
    return () => ended.abort();
  }, [viewport]);
}
