import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, type KeyboardEvent, type PointerEvent, type RefObject } from 'react';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';
import { stepTimeForKey } from './stepTime.ts';

interface SeekBarProps {
  player: Player;
  ref?: RefObject<HTMLDivElement | null>;
  /** Answers whether it has another use for the press than to seek. */
  takesPress?: (press: PointerEvent<HTMLDivElement>, timeAt: (clientX: number) => Seconds) => boolean;
}

/** The film's length with its playhead, which follows the film past React. */
export function SeekBar({ player, ref, takesPress }: SeekBarProps) {
  const own = useRef<HTMLDivElement>(null);
  const bar = ref ?? own;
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
    [player, duration, bar],
  );

  function step(event: KeyboardEvent) {
    const time = stepTimeForKey(event, player.playhead.time(), duration);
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
    player.seek(timeAt(event.clientX));
    followPointer(event, {
      onMove: (_, moved) => player.seek(timeAt(moved.clientX)),
      onEnd: () => bar.current?.blur(),
    });
  }

  return (
    <ScrubBar
      ref={bar}
      role="slider"
      tabIndex={locked ? -1 : 0}
      aria-label="Seek playhead"
      aria-valuemin={0}
      aria-valuemax={duration}
      aria-disabled={locked}
      data-scrubber-seek
      onKeyDown={step}
      onPointerDown={press}
      className="aria-disabled:opacity-40"
    />
  );
}
