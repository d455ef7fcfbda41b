import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import { useEffect, useRef, type KeyboardEvent } from 'react';
import { BarHint } from '../comments/BarHint.tsx';
import { BarPins } from '../comments/BarPins.tsx';
import { drawStretch } from '../comments/drawStretch.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { GraphicTicks } from './GraphicTicks.tsx';
import { stepTimeForKey } from './stepTime.ts';
import { useWidth } from './useWidth.ts';

/** The film's length under the picture. It follows the film past React. */
export function PreviewScrubber() {
  const film = useFilm();
  const { player } = film;
  const bar = useRef<HTMLDivElement>(null);
  const width = useWidth(bar);
  const duration = usePlayer((state) => state.duration);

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

  function press(event: KeyboardEvent) {
    const time = stepTimeForKey(event, player.playhead.time(), duration);
    if (time === null) return;
    event.preventDefault();
    event.stopPropagation();
    player.seek(time);
  }

  return (
    <div className="relative">
      <ScrubBar
        ref={bar}
        role="slider"
        tabIndex={duration > 0 ? 0 : -1}
        aria-label="Seek playhead"
        aria-valuemin={0}
        aria-valuemax={duration}
        aria-disabled={duration === 0}
        data-scrubber-seek
        onKeyDown={press}
        onPointerDown={(event) => {
          if (event.button !== 0 || !(duration > 0)) return;
          const { left, width: length } = event.currentTarget.getBoundingClientRect();
          const timeAt = (clientX: number) => Math.min(Math.max((clientX - left) / length, 0), 1) * duration;
          if (useStudio.getState().activeTool === 'comment') return drawStretch(event, film, timeAt);
          player.seek(timeAt(event.clientX));
          followPointer(event, { onMove: (_, moved) => player.seek(timeAt(moved.clientX)), onEnd: () => {} });
        }}
      />
      <GraphicTicks />
      <BarPins width={width} />
      <BarHint bar={bar} />
    </div>
  );
}
