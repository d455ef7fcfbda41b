/*
 * Shows that recording is on, with its running time, level bars and a lit edge around the
 * composer. With reduced motion the edge keeps one strength and a word replaces the bars, so no
 * drawing loop runs.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useLayoutEffect, useRef } from 'react';
import { LevelBars } from './LevelBars.tsx';

/** The microphone is open. The composer's edge is lit, since the person looks there while they speak. */
export function ListeningIndicator({ level, seconds }: { level: () => number; seconds: number }) {
  const isStill = useReducedMotion();
  const glow = useRef<HTMLSpanElement>(null);
  // The edge fills its nearest positioned ancestor, so it copies that element's corner radius,
  // before the first paint so that square corners never flash.
  useLayoutEffect(() => {
    const box = glow.current?.offsetParent;
    if (box) glow.current!.style.borderRadius = getComputedStyle(box).borderRadius;
  }, []);
  return (
    <span role="status" aria-label="Recording" className="flex items-center gap-1.5 text-tool text-ink-2">
      <span
        ref={glow}
        aria-hidden
        className="pointer-events-none absolute inset-0 inset-ring-2 inset-ring-failed"
        style={{ opacity: isStill ? 0.6 : 0.25 }}
      />
      <span aria-hidden className="size-1.5 rounded-full bg-failed" />
      {isStill ? (
        <span>Recording</span>
      ) : (
        <span className="text-failed">
          <LevelBars glow={glow} level={level} />
        </span>
      )}
      <span className="figures">{filmTime(seconds, 0)}</span>
    </span>
  );
}
