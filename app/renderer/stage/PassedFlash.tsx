/*
 * Keeps the last box announced by `passedLayers` in state, draws it through `onScreen`, and clears
 * it after a short time.
 */
import type { Box } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState, type CSSProperties } from 'react';
import { passedLayers } from './restack.ts';

/**
 * Milliseconds.
 */
const SHOWN = 600;

/** Shows for a moment what the chosen thing has just passed. */
export function PassedFlash({ onScreen }: { onScreen: (box: Box) => CSSProperties }) {
  const [passed, setPassed] = useState<Box | null>(null);
  useEffect(() => passedLayers.add(setPassed), []);
  useEffect(() => {
    // A new box clears the timer of the one before, so it gets its full time.
    if (!passed) return;
    const timer = setTimeout(() => setPassed(null), SHOWN);
    return () => clearTimeout(timer);
  }, [passed]);
  return (
    passed && (
      <i
        data-stage-passed
        className="pointer-events-none absolute bg-accent/25 ring-2 ring-accent"
        style={onScreen(passed)}
      />
    )
  );
}
