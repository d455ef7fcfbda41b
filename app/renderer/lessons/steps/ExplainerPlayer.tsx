/*
 * Plays a muted clip with a button and a thin progress line over it. A press only asks the video
 * element to play or pause; the element's own events then set the state, and the state picks the
 * button. So a start by autoplay and a start by hand end up the same way.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import type { LessonVisual } from '@vantora/studio-contracts/lessons/lesson.ts';
import { useRef, useState } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';

/** The short film that shows the idea. It plays once, and then waits to be played again. */
export function ExplainerPlayer({ explainer, waits = false }: { explainer: LessonVisual; waits?: boolean }) {
  const { alt, clip, poster } = explainer;
  // A preference for stillness stops the autoplay, as `waits` does. The poster and a labelled
  // button then stand until the person presses.
  const isStill = useMotionPreference() === 'still';
  const video = useRef<HTMLVideoElement>(null);
  const line = useRef<HTMLElement>(null);
  // 'waiting' lasts until the first event and never comes back. At the end of the clip the browser
  // fires pause, so the round button offers Play again.
  const [state, setState] = useState<'waiting' | 'playing' | 'paused' | 'failed'>('waiting');
  function toggle() {
    const { current } = video;
    // The promise rejects when the browser refuses to play or a pause cuts the start short.
    // Neither counts as a failed clip; that is left to the error event.
    if (current!.paused) current!.play().catch(() => undefined);
    else current!.pause();
  }
  if (state === 'failed')
    return (
      <p role="status" className="text-ink-3">
        The video could not be played. What it shows stands below.
      </p>
    );
  return (
    <figure aria-label={alt} className="relative aspect-video max-w-[560px] overflow-hidden rounded-panel bg-stage">
      <video
        ref={video}
        src={clip}
        poster={poster}
        muted
        playsInline
        autoPlay={!waits && !isStill}
        preload="metadata"
        onClick={toggle}
        onPlay={() => setState('playing')}
        onPause={() => setState('paused')}
        onError={() => setState('failed')}
        onTimeUpdate={({ currentTarget: { currentTime, duration } }) => {
          // Written straight to the element, so that time updates cause no render. The duration is
          // NaN until it is known, which fails the test and gives 0; 3 s of 12 s gives a scale of
          // 0.25.
          line.current!.style.scale = `${duration > 0 ? currentTime / duration : 0} 1`;
        }}
        className="size-full object-contain"
      />
      {state === 'waiting' ? (
        <Button
          icon={<Icon name="play" size={13} />}
          onClick={toggle}
          className="absolute! bottom-2 left-2 bg-film! text-on-film! shadow-pop"
        >
          {waits ? 'Watch again' : 'Play'}
        </Button>
      ) : (
        <IconButton
          label={state === 'playing' ? 'Pause' : 'Play'}
          onClick={toggle}
          className="absolute! bottom-2 left-2 rounded-full! bg-scrim-film text-film!"
        >
          <PlayPauseIcon playing={state === 'playing'} />
        </IconButton>
      )}
      <span className="pointer-events-none absolute inset-x-0 bottom-0 h-[3px]">
        <i ref={line} className="block h-full origin-left bg-film" style={{ scale: '0 1' }} />
      </span>
    </figure>
  );
}
