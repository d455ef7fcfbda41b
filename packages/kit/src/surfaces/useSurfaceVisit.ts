import { useCallback, useRef } from 'react';

/** One visit to a scrolling surface, as the page's record of visits keeps it. */
interface SurfaceVisit {
  /** Nothing: what it shows is not ready, or no longer. */
  ready: (outcome?: string) => void;
  scroll: () => void;
  close: () => void;
}

interface SurfaceVisitOptions {
  /** Opens a visit in the record; the same function at every drawing. */
  open: (surface: string, startedAt?: number) => SurfaceVisit;
  surface: string;
  ready: boolean;
  outcome?: string | undefined;
  active?: boolean | undefined;
  /** A new attempt to fill the surface is a new visit. */
  attempt?: number | undefined;
  startedAt?: number | undefined;
}

interface OpenVisit {
  visit: SurfaceVisit;
  element: Element;
  surface: string;
  attempt: number | undefined;
}

/**
 * Reports how a list or timeline was visited: opened, ready, scrolled, closed. The answer is the `ref` of the element that
 * scrolls; React hands it the element anew whenever one of the options changes.
 */
export function useSurfaceVisit({
  open,
  surface,
  ready,
  outcome = 'content',
  active = true,
  attempt,
  startedAt,
}: SurfaceVisitOptions): (element: Element | null) => void {
  const calls = useRef(0);
  const current = useRef<OpenVisit>(undefined);
  const listening = useRef<AbortController>(undefined);

  return useCallback(
    (element: Element | null) => {
      const call = ++calls.current;
      const leave = () => {
        current.current?.visit.close();
        current.current = undefined;
      };
      listening.current?.abort();
      if (!element) {
        // Taken off and put back in one go, the surface was only drawn again: one visit.
        queueMicrotask(() => {
          if (calls.current === call) leave();
        });
        return;
      }
      const before = current.current;
      if (!active || before?.element !== element || before.surface !== surface || before.attempt !== attempt) leave();
      if (!active) return;
      const { visit } = (current.current ??= { visit: open(surface, startedAt), element, surface, attempt });
      listening.current = new AbortController();
      element.addEventListener('scroll', () => visit.scroll(), { passive: true, signal: listening.current.signal });
      visit.ready(ready ? outcome : undefined);
    },
    [open, surface, ready, outcome, active, attempt, startedAt],
  );
}
