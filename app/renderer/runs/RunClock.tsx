/*
 * Writes the time since a start straight into a span, past React's rendering.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useRef } from 'react';
import { clockWords } from './durationWords.ts';

/** Counts up once a second without drawing the card anew. */
export function RunClock({ since }: { since: Epoch }) {
  const face = useRef<HTMLSpanElement>(null);
  useLayoutEffect(() => {
    const tick = () => {
      if (face.current) face.current.textContent = clockWords(Date.now() - since);
    };
    // Fills the span before the first paint; the interval's first call comes a second later.
    tick();
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [since]);
  return <span ref={face} />;
}
