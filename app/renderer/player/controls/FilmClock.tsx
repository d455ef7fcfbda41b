/*
 * Shows the film's present time beside its length. The length comes from the store and renders
 * through React, while the time is written straight into the element.
 */
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { Steerable } from './steerable.ts';

/** Written with every frame, past React. It gives way as the bar around it gets narrow. */
export function FilmClock({ player }: { player: Steerable }) {
  const duration = useStore(player.store, (state) => state.duration);
  const now = useRef<HTMLElement>(null);
  useEffect(
    () =>
      player.playhead.follow((time) => {
        // React renders the <b> without children, so a new render for a changed duration leaves
        // this text alone.
        now.current!.textContent = filmTime(time);
      }),
    [player],
  );
  return (
    <span className="figures min-w-[92px] text-read whitespace-nowrap @max-[36rem]:text-tool @max-[19.5rem]:min-w-0 @max-[12.5rem]:hidden">
      <b ref={now} className="font-strong" />{' '}
      <span className="text-ink-3 @max-[19.5rem]:hidden">/ {filmTime(duration, 0)}</span>
    </span>
  );
}
