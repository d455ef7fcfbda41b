/*
 * Draws the controls under the film: the scrub bar with a pin for each note, the clock, and the
 * buttons for play, speed, sound and full screen. Commands go to the Film object, and button
 * states come back from it through React. The playhead and the clock take another path, a loop
 * that reads film.time() on each animation frame and writes to the page directly, so playing does
 * not render the component again for each frame.
 */
import { useEffect, useRef, type PointerEvent } from 'react';
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { ScrubBar } from '@vantora/kit/pieces/ScrubBar.tsx';
import { initials, momentOf } from './initials.ts';
import type { PageNote } from './pageState.ts';
import type { Film } from './useFilm.ts';

interface PlayBarProps {
  film: Film;
  /**
   * The length of the film as the version states it. Playhead, pins and seeking all divide or
   * multiply by it, which keeps them on one scale.
   */
  seconds: number;
  /** Those with a moment of this film. */
  notes: PageNote[];
  litId: string | undefined;
  hint: string;
  onNote: (note: PageNote) => void;
}

export function PlayBar({ film, hint, litId, notes, onNote, seconds }: PlayBarProps) {
  const bar = useRef<HTMLDivElement>(null);
  const clock = useRef<HTMLElement>(null);

  // The playhead moves with each frame, past React.
  useEffect(() => {
    let frame = 0;
    const follow = () => {
      const time = film.time();
      // At 15 of 60 seconds this sets --at to 25%.
      bar.current?.style.setProperty('--at', `${(time / seconds) * 100}%`);
      const words = filmTime(time);
      // The clock element is rendered without children, so React does not overwrite this text.
      // Comparing first avoids touching the page on frames where the words stay the same.
      if (clock.current && clock.current.textContent !== words) clock.current.textContent = words;
      frame = requestAnimationFrame(follow);
    };
    follow();
    // useFilm returns a new object with each render, so the effect starts over each time its owner
    // renders. Without the cancel, the old loops would go on beside the new one.
    return () => cancelAnimationFrame(frame);
  }, [film, seconds]);

  function seekTo({ clientX }: PointerEvent) {
    const { left, width } = bar.current!.getBoundingClientRect();
    // On a bar 400 wide from left 100, clientX 300 is halfway, which is 30 seconds of a 60 second
    // film. A drag beyond the ends gives a time outside the film, and film.seek limits it.
    film.seek(((clientX - left) / width) * seconds);
  }
  // Placed twice below, once for the phone layout and once for the others; the classes around it
  // hide one of the two.
  const play = (
    <IconButton size="row" label={film.isPlaying ? 'Pause' : 'Play'} shortcut="Space" onClick={film.toggle}>
      <PlayPauseIcon playing={film.isPlaying} />
    </IconButton>
  );

  return (
    <div className="px-3.5 pt-3 pb-2.5 phone:flex phone:h-12 phone:items-center phone:gap-3.5 phone:py-0 phone:pr-4 phone:pl-2">
      <span className="hidden phone:contents">{play}</span>
      <ScrubBar
        ref={bar}
        role="slider"
        tabIndex={0}
        aria-label="Time"
        aria-valuemin={0}
        aria-valuemax={Math.round(seconds)}
        aria-valuenow={Math.round(film.time())}
        className="flex-1 cursor-pointer"
        onPointerDown={(event) => {
          // Keeps the drag going when the pointer leaves the thin bar. The pins stop their own
          // pointerdown from getting here, so pressing one opens its note without seeking to the
          // pointer first.
          event.currentTarget.setPointerCapture(event.pointerId);
          seekTo(event);
        }}
        onPointerMove={(event) => event.buttons === 1 && seekTo(event)}
      >
        {notes.map((note) => (
          <button
            key={note.id}
            type="button"
            aria-label={`${note.author}: ${note.body}`}
            onPointerDown={(event) => event.stopPropagation()}
            onClick={() => onNote(note)}
            style={{ left: `${(momentOf(note.anchor)! / seconds) * 100}%` }}
            className={classNames(
              'absolute -top-0.5 z-3 -ml-[11px] grid size-[22px] place-items-center rounded-full text-[9px] leading-none font-title ring-2 ring-stage',
              note.id === litId
                ? 'z-4 bg-accent text-on-accent'
                : 'bg-solid text-on-solid phone:top-1 phone:-ml-[5px] phone:size-2.5 phone:text-[0px]',
            )}
          >
            {initials(note.author)}
          </button>
        ))}
      </ScrubBar>
      <div className="mt-1.5 grid grid-cols-[1fr_auto_1fr] items-center phone:contents">
        <span className="truncate text-tool text-ink-3 phone:hidden">{hint}</span>
        <span className="flex items-center gap-2">
          <span className="contents phone:hidden">{play}</span>
          <span className="figures text-tool">
            <b ref={clock} className="font-strong" />
            <span className="text-ink-3 phone:hidden"> / {filmTime(seconds, 0)}</span>
          </span>
        </span>
        <span className="flex items-center justify-end gap-0.5 phone:hidden">
          <Button
            size="tool"
            className="figures px-2 text-ink-2"
            aria-label={`Speed ${film.speed}`}
            onClick={film.nextSpeed}
          >
            {film.speed}×
          </Button>
          <IconButton label={film.isMuted ? 'Sound on' : 'Sound off'} onClick={film.mute}>
            <Icon name={film.isMuted ? 'volumeMuted' : 'volumeOn'} />
          </IconButton>
          <IconButton label="Full screen" onClick={() => void film.ref.current?.requestFullscreen()}>
            <Icon name="fullscreen" />
          </IconButton>
        </span>
      </div>
    </div>
  );
}
