import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, type KeyboardEvent, type PointerEvent, type ReactNode, type Ref } from 'react';
import { useStore } from 'zustand';
import { skipSeconds } from './skipSeconds.ts';
import type { Steerable } from './steerable.ts';
import { stepTimeForKey } from './stepTime.ts';

/** Screen pixels by which a hand that only presses may move. */
const TREMBLE = 2;

interface SeekBarProps {
  player: Steerable;
  label?: string;
  ref?: Ref<HTMLDivElement>;
  /** Marks on it. A press on one with `data-seeks-to` begins exactly at that time, and can be drawn on like any other. */
  children?: ReactNode;
  /** Answers whether it has another use for the press than to seek. */
  takesPress?: (press: PointerEvent<HTMLDivElement>, timeAt: (clientX: number) => Seconds) => boolean;
}

/** The film's length with its playhead, which follows the film past React. */
export function SeekBar({ player, label = 'Seek playhead', ref, takesPress, children }: SeekBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const duration = useStore(player.store, (state) => state.duration);
  const locked = useStore(player.store, (state) => state.locked) || !(duration > 0);

  useEffect(
    () =>
      player.playhead.follow((time) => {
        const element = bar.current!;
        element.style.setProperty('--at', `${duration > 0 ? (Math.min(time, duration) / duration) * 100 : 0}%`);
        element.setAttribute('aria-valuenow', time.toFixed(2));
        element.setAttribute('aria-valuetext', `${filmTime(time)} / ${filmTime(duration)}`);
      }),
    [player, duration],
  );

  function step(event: KeyboardEvent) {
    const time = stepTimeForKey(event, player.playhead.time(), duration, skipSeconds());
    if (time === null || locked) return;
    event.preventDefault();
    event.stopPropagation();
    player.seek(time);
  }

  function press(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0 || locked) return;
    const { left, width } = event.currentTarget.getBoundingClientRect();
    const timeAt = (clientX: number) => Math.min(Math.max((clientX - left) / width, 0), 1) * duration;
    if (takesPress?.(event, timeAt)) return;
    const mark = (event.target as Element).closest<HTMLElement>('[data-seeks-to]');
    player.seek(mark ? Number(mark.dataset.seeksTo) : timeAt(event.clientX));
    followPointer(event, {
      onMove: ({ x }, moved) => (!mark || Math.abs(x) > TREMBLE) && player.seek(timeAt(moved.clientX)),
      // The keys are the film's again.
      onEnd: () => (mark ?? bar.current)?.blur(),
    });
  }

  return (
    <div ref={ref} onPointerDown={press} className="relative touch-none">
      <ScrubBar
        ref={bar}
        role="slider"
        tabIndex={locked ? -1 : 0}
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={duration}
        aria-disabled={locked}
        data-scrubber-seek
        onKeyDown={step}
        className="aria-disabled:opacity-40"
      />
      {children}
    </div>
  );
}
