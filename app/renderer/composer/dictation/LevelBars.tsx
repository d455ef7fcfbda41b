/*
 * Renders a fixed row of bars and leaves their movement to levelMeterLoop, which writes styles
 * directly, so loudness causes no render.
 */
import { type RefObject, useEffect, useRef } from 'react';
import { levelMeterLoop, meterBars } from './levelMeterLoop.ts';

/** How loud the microphone hears, in the colour of the words around it. */
export function LevelBars({ glow, level }: { level: () => number; glow?: RefObject<HTMLElement | null> }) {
  const bars = useRef<HTMLSpanElement>(null);
  // The stop it answers is the cleanup. A level function made anew on each render would restart
  // the loop with an empty history.
  useEffect(() => levelMeterLoop(level, bars.current!, glow?.current), [glow, level]);
  return (
    <span ref={bars} aria-hidden className="flex h-4 flex-none items-center gap-0.5">
      {Array.from({ length: meterBars }, (_, at) => (
        <span key={at} className="h-full w-0.5 rounded-full bg-current" style={{ transform: 'scaleY(0.15)' }} />
      ))}
    </span>
  );
}
