/*
 * Shows a seek bar, a play button and a clock for the media held by a `ClipTabPlayer`, and sends
 * key presses and drags back to it. Media events ask for a drawing on the next frame, and each
 * drawing asks for another while something plays. The moving time is written straight into the
 * page; only the playing flag and the duration are React state.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { skipSeconds } from '../../player/controls/skipSeconds.ts';
import { stepTimeForKey } from '../../player/controls/stepTime.ts';
import { pressesButton } from '../../frame/buttonKeys.ts';
import { belongsToWriting } from '../../frame/writingPlace.ts';
import type { ClipTabPlayer } from './clipTabPlayer.ts';

/** At its very end a file that loops stands at its beginning. */
const LAST = 0.999;
const MEDIA_EVENTS = ['loadedmetadata', 'play', 'pause', 'seeking', 'emptied'];

interface ClipTabControlsProps {
  player: ClipTabPlayer;
  /** What is played, for the names of the controls. */
  of: 'Video' | 'Sound';
  /** Drawn as the bar, with the playhead at `--at`. */
  wave?: ReactNode;
  children?: ReactNode;
}

/** The bar under media files that are looked at in the film's place. */
export function ClipTabControls({ player, of, wave, children }: ClipTabControlsProps) {
  const bar = useRef<HTMLDivElement>(null);
  const clock = useRef<HTMLElement>(null);
  const [playing, setPlaying] = useState(false);
  const [duration, setDuration] = useState(0);

  useEffect(() => {
    let request = 0;
    const drawSoon = () => {
      // Several events before one frame end in a single drawing, and two loops never run side by
      // side.
      cancelAnimationFrame(request);
      request = requestAnimationFrame(draw);
    };
    function draw() {
      player.keepInStep();
      const now = player.read();
      // React skips the render when the value is unchanged, so calling this with every frame is
      // cheap.
      setPlaying(now.playing);
      setDuration(now.duration);
      // Second 3 of 12 gives 25%. Until a length is known it stays at 0%, as dividing by zero
      // would give no usable number.
      bar.current?.style.setProperty('--at', `${now.duration > 0 ? (now.time / now.duration) * 100 : 0}%`);
      bar.current?.setAttribute('aria-valuenow', now.time.toFixed(1));
      if (clock.current && clock.current.textContent !== filmTime(now.time))
        clock.current.textContent = filmTime(now.time);
      if (now.playing) drawSoon();
    }
    // While it is in front, the key that plays the film plays these.
    const press = (event: KeyboardEvent) => {
      const isTaken = (event.target as Element).matches('input, textarea, [contenteditable]') || pressesButton(event);
      if (event.key !== ' ' || isTaken || belongsToWriting(event)) return;
      // Otherwise the space key would also scroll the page.
      event.preventDefault();
      player.toggle();
    };
    const over = new AbortController();
    const options = { capture: true, signal: over.signal };
    addEventListener('keydown', press, options);
    // Media events don't bubble, so the window hears them only in the capture phase.
    for (const type of MEDIA_EVENTS) addEventListener(type, drawSoon, options);
    // Media that already plays may send no further event, so the first drawing is asked for here.
    drawSoon();
    return () => {
      cancelAnimationFrame(request);
      over.abort();
    };
  }, [player]);

  const Bar = wave ? 'div' : ScrubBar;
  return (
    <>
      <Bar
        ref={bar}
        role="slider"
        tabIndex={0}
        aria-label={`Seek ${of.toLowerCase()}`}
        aria-valuemin={0}
        aria-valuemax={duration}
        onKeyDown={(event) => {
          // The time is read from the player at the press, since no render keeps it up to date.
          const time = stepTimeForKey(event, player.read().time, duration, skipSeconds());
          if (time === null) return;
          event.preventDefault();
          player.seek(Math.min(time, duration * LAST));
        }}
        onPointerDown={(event) => {
          const { left, width } = event.currentTarget.getBoundingClientRect();
          // The box is measured once per press. With `left` 100, `width` 200 and 12 seconds, a
          // pointer at 150 seeks to 3; beyond either edge the fraction is held between 0 and
          // `LAST`.
          const seekTo = (clientX: number) =>
            player.seek(Math.min(Math.max((clientX - left) / width, 0), LAST) * duration);
          seekTo(event.clientX);
          followPointer(event, { onMove: (_, moved) => seekTo(moved.clientX), onEnd() {} });
        }}
        className={wave ? 'relative touch-none' : undefined}
      >
        {wave}
      </Bar>
      <div
        role="toolbar"
        aria-label={`${of} playback`}
        className="-mx-1.5 mt-0.5 grid h-9 grid-cols-[1fr_auto_1fr] items-center"
      >
        <div className="col-start-2 flex items-center gap-2">
          <IconButton
            size="row"
            label={playing ? 'Pause' : 'Play'}
            onClick={player.toggle}
            className="rounded-full not-data-disabled:text-ink"
          >
            <PlayPauseIcon playing={playing} />
          </IconButton>
          <span className="figures min-w-[92px] text-read text-ink-3 in-data-large:text-title">
            <b ref={clock} className="font-strong text-ink" /> / {filmTime(duration, 0)}
          </span>
        </div>
        <div className="flex justify-end gap-0.5">{children}</div>
      </div>
    </>
  );
}
